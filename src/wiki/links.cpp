/*
 * Finds the links to pages in a wiki text and rewrites those in double brackets. For finding,
 * page_links goes line by line: fenced lines are passed over, inline code is blanked, and what
 * resolves goes into a set, with the relations of the frontmatter behind it. For rewriting,
 * replace_wiki_links copies the body and asks a callback about each wiki link; the public
 * functions differ in that callback. Both ways need the CodeFence to see the lines in order, as it
 * remembers whether a fence is open. Targets in the body become page paths in resolve, or nothing.
 */
#include "wiki/links.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <functional>

#include "base/log.h"
#include "base/text.h"
#include "base/url.h"
#include "core/code_fence.h"
#include "core/link_target.h"
#include "core/page_path.h"

namespace orvane {
namespace {

constexpr log::Target log_markdown{"orvane_wiki::markdown"};
constexpr std::size_t longest_logged = 200;

constexpr std::string_view blanks = " \t\n\f\r";

bool has_control(std::string_view text) {
  // Where char is signed, the bytes of UTF-8 beyond ASCII are negative; they are no control
  // characters.
  return std::ranges::any_of(text, [](char c) { return (c >= 0 && c < ' ') || c == 0x7F; });
}

// --- Paths ---------------------------------------------------------------------------------------

std::vector<std::string_view> folders_of(std::string_view path) {
  auto names = text::split(path, '/');
  // The last name is the page itself: "a/b/c" leaves "a" and "b", a page at the top leaves
  // nothing.
  names.pop_back();
  return names;
}

// The path to which `target` leads from `folders`.
std::optional<std::string> resolve(std::string_view target, std::vector<std::string_view> folders) {
  const auto page = page_path::from_name(target);
  if (!page || is_web_address(target)) return std::nullopt;
  // From the folders "a" and "b", "../c" drops "b" and gives "a/c". A step above the top makes the
  // whole target invalid rather than stopping there.
  for (const std::string_view name : text::split(*page, '/')) {
    if (name.empty() || name == ".") continue;
    if (name != "..") folders.push_back(name);
    else if (folders.empty()) return std::nullopt;
    else folders.pop_back();
  }
  std::string path = fmt::format("{}", fmt::join(folders, "/"));
  return page_path::is_page(path) ? std::optional(std::move(path)) : std::nullopt;
}

// Without its anchor or query.
std::string_view page_part(std::string_view target) {
  return text::trim(target.substr(0, target.find_first_of("#?")));
}

std::optional<std::string> resolve_wiki(std::string_view target) {
  // A wiki link counts from the top, wherever it is written.
  return resolve(page_part(target), {});
}

std::optional<std::string> resolve_markdown(std::string_view target, std::string_view from) {
  // The anchor goes before decoding, so that an escaped "#" (%23) stays part of the name.
  const std::string page = percent_decode(page_part(target));
  // Checked after decoding, since escapes can bring in control characters and broken UTF-8. Two
  // slashes begin an address with a host, not a path.
  if (has_control(page) || !text::is_valid_utf8(page) || page.starts_with("//")) return std::nullopt;
  return resolve(page, page.starts_with('/') ? std::vector<std::string_view>() : folders_of(from));
}

// --- Finding links -------------------------------------------------------------------------------

// The line with blanks in place of code, so that no link is found there.
std::string without_code(std::string_view line) {
  const auto end_of_run = [&](std::size_t begin) {
    return std::min(line.find_first_not_of('`', begin), line.size());
  };
  std::string text(line);
  for (std::size_t begin = line.find('`'); begin != line.npos;) {
    const std::size_t behind = end_of_run(begin);
    // The next run of as many backticks closes the code. Without it there is none.
    std::size_t closing = line.find('`', behind);
    // Runs of another length are part of the code: a single backtick does not close what two have
    // opened.
    while (closing != line.npos && end_of_run(closing) - closing != behind - begin)
      closing = line.find('`', end_of_run(closing));
    // Without a closing run only the opening one is passed, and the search goes on right behind
    // it.
    const std::size_t end = closing == line.npos ? behind : end_of_run(closing);
    // As many blanks as there were bytes: positions in this text must fit the line too.
    if (closing != line.npos) text.replace(begin, end - begin, end - begin, ' ');
    begin = line.find('`', end);
  }
  return text;
}

// The views point into the line, which must outlive them. The range [begin, end) includes the
// brackets.
struct WikiLink {
  std::size_t begin;
  std::size_t end;
  std::string_view target;
  std::string_view alias;  // with the bar before it, as it was written

  std::string_view shown() const {
    // Without a bar, npos + 1 wraps round to 0 and the empty alias stays empty; the target is
    // shown then. From "\|Login" comes "Login".
    const std::string_view text =
        text::trim(alias.substr(std::min(alias.find('|') + 1, alias.size())));
    return text.empty() ? target : text;
  }
};

// The next one behind `from`. `text` is the line without its code.
std::optional<WikiLink> next_wiki_link(std::string_view line, std::string_view text,
                                       std::size_t from) {
  // Brackets and bar are sought where code is blank, but target and alias are cut from the line
  // itself, so code in an alias is kept.
  const std::size_t begin = text.find("[[", from);
  const std::size_t end = begin == text.npos ? begin : text.find("]]", begin + 2);
  if (end == text.npos) return std::nullopt;
  // Without a bar this is the end, and the alias is empty.
  std::size_t bar = begin + std::min(text.substr(begin, end - begin).find('|'), end - begin);
  // In a table the bar has a backslash before it.
  if (bar < end && text[bar - 1] == '\\') --bar;
  const std::string_view target = text::trim(line.substr(begin + 2, bar - begin - 2));
  return WikiLink{begin, end + 2, target, line.substr(bar, end - bar)};
}

// The size of what closes a link behind its destination: a parenthesis, with or without a title.
std::size_t closing_size(std::string_view text) {
  // Gives 0 if the link is not closed here. A blank, the title "Title" in its quotes and the
  // parenthesis make 9.
  std::size_t at = text.find_first_not_of(blanks);
  if (at == text.npos) return 0;
  if (const char quote = text[at]; quote == '"' || quote == '\'' || quote == '(') {
    for (++at; at < text.size() && text[at] != (quote == '(' ? ')' : quote); ++at) {
      if (text[at] == '\\') ++at;
      else if (text[at] == '(' && quote == '(') return 0;
    }
    // If the title has no end, this begins behind the text and finds nothing, which gives 0.
    at = text.find_first_not_of(blanks, at + 1);
  }
  return at != text.npos && text[at] == ')' ? at + 1 : 0;
}

struct Destination {
  std::string_view target;
  std::size_t size;  // with all that closes the link
};

// What stands behind the "(" of a link. The limits keep hostile lines cheap.
std::optional<Destination> read_destination(std::string_view text) {
  // Destination, title and closing parenthesis must fit in here together, or it is no link.
  constexpr std::size_t longest = 512;
  // Each try may read the rest of the text for a title. When they are used up, a plain closing
  // parenthesis still ends the link.
  constexpr int most_tries = 8;
  text = text.substr(0, longest);
  const std::size_t begin = text.find_first_not_of(blanks);
  if (begin == text.npos) return std::nullopt;
  // Between angle brackets, blanks and parentheses need no care.
  if (text[begin] == '<') {
    const std::size_t end = text.find('>', begin);
    const std::size_t closing = end == text.npos ? 0 : closing_size(text.substr(end + 1));
    if (closing == 0) return std::nullopt;
    return Destination{text.substr(begin + 1, end - begin - 1), end + 1 + closing};
  }
  int open = 0, tries = 0;
  for (std::size_t at = begin; at < text.size(); ++at) {
    if (text[at] == '(') {
      ++open;
    } else if (text[at] == ')') {
      // Inner pairs belong to the target: "a(b)c)" gives "a(b)c" and size 6. A blank that no title
      // or parenthesis follows belongs to it as well, so "my page)" is read as "my page".
      if (open == 0) return Destination{text.substr(begin, at - begin), at + 1};
      --open;
    } else if (open == 0 && blanks.find(text[at]) != blanks.npos &&
               blanks.find(text[at - 1]) == blanks.npos && tries++ < most_tries) {
      if (const std::size_t closing = closing_size(text.substr(at)))
        return Destination{text.substr(begin, at - begin), at + closing};
    }
  }
  return std::nullopt;
}

void add_wiki_links(std::set<PageLink>& links, std::string_view line, std::string_view text) {
  std::size_t done = 0;
  while (const auto link = next_wiki_link(line, text, done)) {
    // Goes on behind the link, whether or not it leads to a page.
    done = link->end;
    const LinkTarget target = LinkTarget::parse(link->target);
    if (const auto page = resolve_wiki(target.page))
      links.insert({*page, target.workspace, target.project});
  }
}

void add_markdown_links(std::set<PageLink>& links, std::string_view text, std::string_view path) {
  // The innermost open bracket is at the back, and a closing one takes it away even if no
  // destination follows.
  std::vector<bool> brackets;  // that are open, and whether each begins an image
  std::size_t behind_mark = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (text[at] == '\\') {
      // Passes over the escaped character, so that it neither opens nor closes anything.
      ++at;
    } else if (text[at] == '!') {
      behind_mark = at + 1;
    } else if (text[at] == '[') {
      // An image only if the mark stands directly before. The first test is for the start value 0,
      // which is no mark.
      brackets.push_back(at > 0 && behind_mark == at);
    } else if (text[at] == ']' && !brackets.empty()) {
      const bool is_image = brackets.back();
      brackets.pop_back();
      if (!text.substr(at + 1).starts_with('(')) continue;
      const auto destination = read_destination(text.substr(at + 2));
      if (!destination) continue;
      // Now at the closing parenthesis: in "[a](b)" from 2 to 5. The loop steps behind it.
      at += 1 + destination->size;
      // The brackets around an image stay open, as a picture may itself be the label of a link.
      if (is_image) continue;
      brackets.clear();  // a link holds no other
      if (const auto page = resolve_markdown(destination->target, path)) links.insert({*page});
    }
  }
}

// --- Changing links ------------------------------------------------------------------------------

// The text with a replacement for each wiki link for which there is one.
std::string replace_wiki_links(
    std::string_view body,
    const std::function<std::optional<std::string>(const WikiLink&)>& replacement) {
  std::string result;
  CodeFence fence;
  while (!body.empty()) {
    // With its line break. For a last line without one, the smaller value is size - 1, so the rest
    // of the body is taken.
    const std::string_view line = body.substr(0, std::min(body.find('\n'), body.size() - 1) + 1);
    body.remove_prefix(line.size());
    std::size_t done = 0;
    if (!fence.is_code(line)) {
      const std::string text = without_code(line);
      while (const auto link = next_wiki_link(line, text, done)) {
        const std::string_view written = line.substr(link->begin, link->end - link->begin);
        result += line.substr(done, link->begin - done);
        // No replacement leaves the link byte for byte as it was.
        result += replacement(*link).value_or(std::string(written));
        done = link->end;
      }
    }
    // What is behind the last link, or the whole line if it is code or has no link.
    result += line.substr(done);
  }
  return result;
}

std::string relative_path(std::string_view from, std::string_view to) {
  const auto folders = folders_of(from);
  const auto names = text::split(to, '/');
  // The last name of the goal is left out, as it is a page and must not match a folder. From
  // "a/b/x" to "a/c/y" only "a" is common: one step up for "b", then "c/y", makes "../c/y".
  const auto [own, common] =
      std::ranges::mismatch(folders.begin(), folders.end(), names.begin(), names.end() - 1);
  std::vector<std::string_view> steps(static_cast<std::size_t>(folders.end() - own), "..");
  steps.insert(steps.end(), common, names.end());
  return fmt::format("{}", fmt::join(steps, "/"));
}

bool is_balanced(std::string_view text) {
  int open = 0;
  for (const char c : text) {
    if (c == '(') ++open;
    // Equal numbers are not enough: ")(" fails here.
    if (c == ')' && --open < 0) return false;
  }
  return open == 0;
}

// As Markdown takes it between the parentheses of a link; nothing if it does not.
std::optional<std::string> destination_text(const std::string& target) {
  const bool has_blank = has_control(target) || target.find(' ') != target.npos;
  // "a(b" or "my page" cannot stand bare and gets angle brackets below; with such a bracket
  // inside, that is no way out either.
  if (!has_blank && !target.starts_with('<') && is_balanced(target)) return target;
  if (target.find_first_of("<>") != target.npos) return std::nullopt;
  return fmt::format("<{}>", target);
}

std::string escape_label(std::string_view text) {
  std::string label;
  for (const char c : text) {
    // A bracket in the shown text could otherwise end the label early.
    if (std::string_view("\\[]()").find(c) != std::string_view::npos) label += '\\';
    label += c;
  }
  return label;
}

}  // namespace

std::vector<PageLink> page_links(const json::Value& frontmatter, std::string_view body,
                                 std::string_view path) {
  std::set<PageLink> found;
  CodeFence fence;
  for (const std::string_view line : text::split(body, '\n')) {
    // The fence is asked first, for every line: the line that opens or closes it need not have a
    // bracket.
    if (fence.is_code(line) || line.find('[') == line.npos) continue;
    const std::string text = without_code(line);
    add_wiki_links(found, line, text);
    add_markdown_links(found, text, path);
  }
  std::vector<PageLink> links(found.begin(), found.end());
  // These come behind the sorted links and in their own order. A page may be in both parts, and a
  // relation written twice stays twice.
  std::ranges::move(page_relations(frontmatter, path), std::back_inserter(links));
  return links;
}

std::vector<PageLink> page_relations(const json::Value& frontmatter, std::string_view path) {
  std::vector<PageLink> links;
  // The path of the page serves the log only; relation targets are not relative to it.
  const auto warn = [&](std::string_view message, std::string_view name, std::string_view value) {
    log_markdown.warn(message, {{"page", text::shortened(path, longest_logged)},
                                {name, text::shortened(value, longest_logged)}});
  };
  const json::Value* relations = json::find(frontmatter, "relations");
  if (!relations || !relations->is_object()) return links;
  for (const auto& [key, targets] : relations->get_object()) {
    const auto relation = record::find<Relation>(key);
    if (!relation) warn("unknown relation key in frontmatter; skipping", "key", key);
    // A known relation whose value is no list is passed over without a warning, as are items that
    // are no strings.
    if (!relation || !targets.is_array()) continue;
    for (const json::Value& item : targets.get_array()) {
      if (!item.is_string()) continue;
      const std::string_view text = item.get_string();
      const LinkTarget target = LinkTarget::parse(text);
      const auto page = page_path::from_name(text::trim(target.page));
      if (page && page_path::is_page(*page))
        links.push_back({*page, target.workspace, target.project, relation});
      else if (page) warn("unparseable relation target; skipping", "target", text);
      else warn("relation target is not a page; skipping", "target", text);
    }
  }
  return links;
}

std::optional<std::string> wiki_link_path(std::string_view target) {
  return resolve_wiki(target);
}

std::optional<std::string> markdown_link_path(std::string_view target, std::string_view from) {
  return resolve_markdown(target, from);
}

std::string unlink_wiki_links(std::string_view body, const std::set<PageLink>& pages) {
  return replace_wiki_links(body, [&](const WikiLink& link) -> std::optional<std::string> {
    const LinkTarget target = LinkTarget::parse(link.target);
    const auto page = resolve_wiki(target.page);
    // Workspace and project must be equal to those in the set as written: a link that names its
    // own project does not match an entry without one.
    if (!page || !pages.contains({*page, target.workspace, target.project})) return std::nullopt;
    return std::string(link.shown());
  });
}

std::string retarget_wiki_links(std::string_view body,
                                const std::map<std::string, std::string>& targets) {
  return replace_wiki_links(body, [&](const WikiLink& link) -> std::optional<std::string> {
    const LinkTarget target = LinkTarget::parse(link.target);
    // A link that names a project is left alone, since the map knows pages by path only.
    const auto page = target.project ? std::nullopt : resolve_wiki(target.page);
    const auto found = page ? targets.find(*page) : targets.end();
    if (found == targets.end()) return std::nullopt;
    // The alias still has its bar, and in a table the backslash before it, so it fits in as it is.
    return fmt::format("[[{}{}]]", found->second, link.alias);
  });
}

std::string address_wiki_links(std::string_view body, const PageAddress& address_of) {
  return replace_wiki_links(body, [&](const WikiLink& link) -> std::optional<std::string> {
    const LinkTarget target = LinkTarget::parse(link.target);
    const auto page = resolve_wiki(target.page);
    const auto address = page ? address_of({*page, target.workspace, target.project}) : std::nullopt;
    if (!address) return std::nullopt;
    // Resolving has dropped the anchor, so it is taken from the written target and put behind the
    // new address. If there is none, this is the size and nothing is added.
    const std::size_t anchor = std::min(target.page.find_first_of("#?"), target.page.size());
    const auto destination = destination_text(*address + target.page.substr(anchor));
    // Better the old wiki link than one that Markdown would not read.
    if (!destination) return std::nullopt;
    return fmt::format("[{}]({})", escape_label(link.shown()), *destination);
  });
}

std::string export_wiki_links(std::string_view body, std::string_view path,
                              std::string_view workspace, std::string_view project) {
  return address_wiki_links(body, [&](const PageLink& page) -> std::optional<std::string> {
    // What a link does not name is taken to be the own workspace or project. Links that lead
    // elsewhere stay wiki links.
    if (page.workspace.value_or(std::string(workspace)) != workspace ||
        page.project.value_or(std::string(project)) != project)
      return std::nullopt;
    // The percent sign must come first, or the "%26" made from "&" would turn into "%2526".
    // Markdown could read a bare "&" as the start of an entity.
    return text::replace_all(text::replace_all(relative_path(path, page.path), "%", "%25"), "&", "%26");
  });
}

}  // namespace orvane
