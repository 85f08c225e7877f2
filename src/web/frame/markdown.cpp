#include "web/frame/markdown.h"

#include <cmark-gfm-core-extensions.h>
#include <cmark-gfm.h>
#include <fmt/format.h>

#include <algorithm>
#include <memory>
#include <set>

#include "base/text.h"
#include "base/url.h"
#include "core/link_target.h"

namespace orvane::web {
namespace {

struct Free {
  void operator()(cmark_parser* parser) const { cmark_parser_free(parser); }
  void operator()(cmark_node* node) const { cmark_node_free(node); }
  void operator()(cmark_iter* walk) const { cmark_iter_free(walk); }
  void operator()(char* text) const { cmark_get_default_mem_allocator()->free(text); }
};

constexpr int options = CMARK_OPT_SMART | CMARK_OPT_FOOTNOTES | CMARK_OPT_VALIDATE_UTF8;

std::unique_ptr<cmark_node, Free> parse(std::string_view text) {
  [[maybe_unused]] static const bool are_registered = (cmark_gfm_core_extensions_ensure_registered(), true);
  const std::unique_ptr<cmark_parser, Free> parser(cmark_parser_new(options));
  for (const char* name : {"table", "strikethrough", "tasklist"})
    cmark_parser_attach_syntax_extension(parser.get(), cmark_find_syntax_extension(name));
  cmark_parser_feed(parser.get(), text.data(), text.size());
  return std::unique_ptr<cmark_node, Free>(cmark_parser_finish(parser.get()));
}

std::string_view view(const char* text) { return text ? text : ""; }

std::string text_of(cmark_node* node) {
  const cmark_node_type type = cmark_node_get_type(node);
  if (type == CMARK_NODE_TEXT || type == CMARK_NODE_CODE) return std::string(view(cmark_node_get_literal(node)));
  std::string text;
  for (cmark_node* child = cmark_node_first_child(node); child; child = cmark_node_next(child))
    text += text_of(child);
  return text;
}

// --- Headings ------------------------------------------------------------------------------------

std::string slug(std::string_view text) {
  std::string slug;
  const std::string lower = text::lower(text);
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t letter = text::next_code_point(rest);
    if (text::is_letter_or_digit(letter) || letter == '_')
      text::append_code_point(slug, letter);
    else if ((text::is_white_space(letter) || letter == '-' || letter == U'–' || letter == U'—') &&
             !slug.empty() && slug.back() != '-')
      slug += '-';
  }
  if (slug.ends_with('-')) slug.pop_back();
  return slug.empty() ? "section" : slug;
}

class HeadingIds {
 public:
  std::string make(std::string_view heading) {
    const std::string base = slug(heading);
    std::string id = base;
    for (int number = 1; !used_.insert(id).second; ++number) id = fmt::format("{}-{}", base, number);
    return id;
  }

 private:
  std::set<std::string> used_;
};

// The library writes headings without ids. No other element of theirs begins so: HTML in the text is escaped.
std::string with_ids(std::string_view html, const std::vector<MarkdownHeading>& headings) {
  std::string result;
  for (const MarkdownHeading& heading : headings) {
    const std::string tag = fmt::format("<h{}>", heading.level);
    const std::size_t end = html.find(tag) + tag.size() - 1;
    result.append(html.substr(0, end)).append(" id=\"").append(heading.id).append("\"");
    html.remove_prefix(end);
  }
  return result.append(html);
}

// --- Links, pictures, HTML -----------------------------------------------------------------------

// What stands in the node takes its place.
void unwrap(cmark_node* node) {
  while (cmark_node* child = cmark_node_first_child(node)) cmark_node_insert_before(node, child);
  cmark_node_free(node);
}

void show_as_text(cmark_node* node, bool is_block) {
  cmark_node* text = cmark_node_new(CMARK_NODE_TEXT);
  cmark_node_set_literal(text, cmark_node_get_literal(node));
  cmark_node* shown = text;
  if (is_block) {
    shown = cmark_node_new(CMARK_NODE_PARAGRAPH);
    cmark_node_append_child(shown, text);
  }
  cmark_node_replace(node, shown);
  cmark_node_free(node);
}

// Only pictures of the interface itself: any other address would be asked by each reader's browser, as if they
// had opened it.
bool may_load(std::string_view url) {
  return url.starts_with("static/") && url.find("..") == url.npos && url.find_first_of("%\\?:") == url.npos;
}

bool is_address_of_site(std::string_view url) {
  const std::string lower = text::ascii_lower(text::trim(url));
  return lower.starts_with("http://") || lower.starts_with("https://") || lower.starts_with("mailto:");
}

void mend_link(cmark_node* node, std::string_view here, const LinkAddress& address_of) {
  const std::string url(text::trim(view(cmark_node_get_url(node))));
  if (is_address_of_site(url)) return;
  const auto address = url.starts_with('#') ? std::optional(std::string(here) + url)
                       : is_web_address(url) ? std::nullopt
                                             : address_of(url);
  if (address)
    cmark_node_set_url(node, address->c_str());
  else
    unwrap(node);
}

}  // namespace

json::Array RenderedMarkdown::contents(std::string_view here) const {
  json::Array contents;
  for (const MarkdownHeading& heading : headings) {
    if (heading.level != 2 && heading.level != 3) continue;
    contents.push_back({{"href", fmt::format("{}#{}", here, percent_encode(heading.id))},
                        {"text", heading.text},
                        {"is_nested", heading.level == 3}});
  }
  return contents.size() < 2 ? json::Array() : contents;
}

RenderedMarkdown render_markdown(std::string_view text, std::string_view here, const LinkAddress& address_of) {
  const auto document = parse(text);
  RenderedMarkdown rendered;
  HeadingIds ids;
  // Changed afterwards: a walk does not survive changes of what it passes.
  std::vector<cmark_node*> links, pictures, html_blocks, html_texts;
  const std::unique_ptr<cmark_iter, Free> walk(cmark_iter_new(document.get()));
  for (auto event = cmark_iter_next(walk.get()); event != CMARK_EVENT_DONE; event = cmark_iter_next(walk.get())) {
    if (event != CMARK_EVENT_ENTER) continue;
    cmark_node* node = cmark_iter_get_node(walk.get());
    const cmark_node_type type = cmark_node_get_type(node);
    if (type == CMARK_NODE_LINK) links.push_back(node);
    if (type == CMARK_NODE_IMAGE) pictures.push_back(node);
    if (type == CMARK_NODE_HTML_BLOCK) html_blocks.push_back(node);
    if (type == CMARK_NODE_HTML_INLINE) html_texts.push_back(node);
    if (type == CMARK_NODE_HEADING) {
      std::string heading(text::trim(text_of(node)));
      std::string id = ids.make(heading);
      rendered.headings.push_back({std::move(heading), std::move(id), cmark_node_get_heading_level(node)});
    }
  }
  for (cmark_node* node : html_blocks) show_as_text(node, true);
  for (cmark_node* node : html_texts) show_as_text(node, false);
  for (cmark_node* node : links) mend_link(node, here, address_of);
  for (cmark_node* node : pictures)
    if (!may_load(view(cmark_node_get_url(node)))) unwrap(node);
  const std::unique_ptr<char, Free> html(cmark_render_html(document.get(), options, nullptr));
  rendered.html = with_ids(html.get(), rendered.headings);
  return rendered;
}

std::string_view without_title(std::string_view body, std::string_view title) {
  const auto skip_breaks = [](std::string_view text) {
    return text.substr(std::min(text.find_first_not_of("\r\n"), text.size()));
  };
  const std::string_view text = skip_breaks(body);
  const auto line_of = [](std::string_view text) { return text.substr(0, std::min(text.find('\n'), text.size())); };
  const std::string_view line = line_of(text);
  const std::string_view next = line_of(text.substr(std::min(line.size() + 1, text.size())));
  title = text::trim(title);
  if (line.starts_with("# ") && text::trim(line.substr(2)) == title) return skip_breaks(text.substr(line.size()));
  const std::string_view underline = next.substr(0, next.find_last_not_of(" \t\r") + 1);
  if (!title.empty() && text::trim(line) == title && !underline.empty() &&
      underline.find_first_not_of('=') == underline.npos)
    return skip_breaks(text.substr(line.size() + 1 + next.size()));
  return body;
}

}  // namespace orvane::web
