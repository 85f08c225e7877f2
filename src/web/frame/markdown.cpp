/*
 * Turns Markdown into HTML by way of md4c, which reads the text and calls back for blocks, spans
 * and pieces of text. render_markdown() makes the text valid UTF-8 and gives it to a Writer, which
 * takes the footnotes out, has the body read and then the cited notes in the order of their
 * numbers. The callbacks add to the same page, so numbers and heading ids run on from the body
 * into the notes. When the page grows too large or md4c gives up, the whole text is shown escaped
 * instead. without_title() works on the source text alone.
 */
#include "web/frame/markdown.h"

#include <algorithm>
#include <charconv>
#include <exception>
#include <fmt/format.h>
#include <map>
#include <md4c/md4c.h>
#include <optional>
#include <utility>

extern "C" {
#include <md4c/entity.h>
}

#include "base/html_template.h"
#include "base/text.h"
#include "base/url.h"
#include "core/link_target.h"
#include "web/frame/footnotes.h"
#include "web/frame/heading_ids.h"
#include "web/frame/typography.h"

namespace orvane::web {
namespace {

// In HTML, and in addresses that are looked at. A few lines can ask for gigabytes: an address that is named once and used
// everywhere.
constexpr std::size_t most_bytes = 16 * 1024 * 1024;

// --- Links and pictures --------------------------------------------------------------------------

// Only pictures of the interface itself: any other address would be asked by each reader's browser, as if they
// had opened it.
bool may_load(std::string_view url) {
  // Browsers read "%2e%2e" as ".." and a backslash as a slash, so both signs are refused along
  // with the plain dots. "static/logo.png" passes, "static/../search?q=a" does not.
  return url.starts_with("static/") && url.find("..") == url.npos && url.find_first_of("%\\?:") == url.npos;
}

bool is_address_of_site(std::string_view url) {
  const std::string lower = text::ascii_lower(text::trim(url));
  return lower.starts_with("http://") || lower.starts_with("https://") || lower.starts_with("mailto:");
}

// What browsers would understand otherwise stands as "%20".
std::string escaped_address(std::string_view url) {
  std::string address;
  for (const char byte : url) {
    // Bytes beyond ASCII fail this test whether char is signed or not, so "é" becomes "%C3%A9". A
    // percent sign passes, which keeps what is already encoded from being encoded twice.
    const bool is_plain = byte > ' ' && byte < 127 && std::string_view(R"("<>\^`{|}[])").find(byte) == std::string_view::npos;
    if (is_plain)
      address += byte;
    else
      address += fmt::format("%{:02X}", static_cast<unsigned char>(byte));
  }
  return html::escaped(address);
}

// --- Texts ---------------------------------------------------------------------------------------

// The character that "&amp;" or "&#38;" stands for; any other text stays.
std::string decoded(std::string_view name) {
  std::string text;
  if (name.starts_with("&#")) {
    const bool is_hexadecimal = name.size() > 2 && (name[2] == 'x' || name[2] == 'X');
    std::uint32_t code_point = 0;
    // Reading stops at the semicolon. Without a digit, or with a number too large for 32 bits,
    // code_point stays 0 and the replacement character is shown.
    std::from_chars(name.data() + (is_hexadecimal ? 3 : 2), name.data() + name.size(), code_point, is_hexadecimal ? 16 : 10);
    const bool is_character = code_point > 0 && code_point <= 0x10FFFF && (code_point < 0xD800 || code_point > 0xDFFF);
    text::append_code_point(text, is_character ? code_point : U'\uFFFD');
  } else if (const ENTITY* known = entity_lookup(name.data(), name.size())) {
    for (const unsigned code_point : known->codepoints)
      if (code_point != 0) text::append_code_point(text, code_point);
  } else {
    text = name;
  }
  return text;
}

std::string text_of(const MD_ATTRIBUTE& attribute) {
  std::string text;
  // The offsets have one entry more than there are parts, and it equals the size, which ends the
  // loop. An empty attribute is left before its offsets are touched. "javascript&colon;alert(1)"
  // comes in three parts and is put together with a real colon, so that leads_to() judges what a
  // browser would see.
  for (int i = 0; attribute.size > 0 && attribute.substr_offsets[i] < attribute.size; ++i) {
    const std::string_view part(attribute.text + attribute.substr_offsets[i],
                                attribute.substr_offsets[i + 1] - attribute.substr_offsets[i]);
    const MD_TEXTTYPE type = attribute.substr_types[i];
    text += type == MD_TEXT_ENTITY ? decoded(part) : type == MD_TEXT_NULLCHAR ? "\uFFFD" : std::string(part);
  }
  return text;
}

std::string title_of(const MD_ATTRIBUTE& title) {
  return title.size == 0 ? "" : fmt::format(" title=\"{}\"", html::escaped(text_of(title)));
}

// --- The page ------------------------------------------------------------------------------------

// Writes what the library reports while it reads.
class Writer {
 public:
  // Both are only referred to and must outlive the Writer. It is good for one write(), which moves
  // the page out and leaves notes_ pointing to a local value.
  Writer(std::string_view here, const LinkAddress& address_of) : here_(here), address_of_(address_of) {}

  // Nothing when that would be too much to show.
  std::optional<RenderedMarkdown> write(std::string_view text) {
    const Footnotes footnotes = take_footnotes(text);
    notes_ = &footnotes.notes;
    if (!parse(footnotes.body)) return std::nullopt;
    if (!order_.empty()) page_.html += "<section class=\"footnotes\">\n<ol>\n";
    // The size is asked anew each time, as reading a note may append to order_. With "A[^b]
    // claim[^a]", b is 1 and a is 2; if a's text cites c, c becomes 3 and is written in a later
    // round. This ends, because add_mark() enters a note only once.
    for (std::size_t i = 0; i < order_.size(); ++i) {  // one may lead to the next
      page_.html += fmt::format("<li id=\"fn-{}\">\n", i + 1);
      // order_ may move its elements meanwhile, but the note's text lies in the map and stays
      // where it is.
      if (!parse(order_[i]->second)) return std::nullopt;
      page_.html += fmt::format("<a href=\"{}#fnref-{}\">↩</a></li>\n", html::escaped(here_), i + 1);
    }
    if (!order_.empty()) page_.html += "</ol>\n</section>\n";
    return std::move(page_);
  }

 private:
  using Note = std::map<std::string, std::string, std::less<>>::value_type;

  bool parse(const std::string& text) {
    const MD_PARSER parser = {
        .abi_version = 0,
        .flags = MD_FLAG_TABLES | MD_FLAG_TASKLISTS | MD_FLAG_STRIKETHROUGH,
        .enter_block = [](MD_BLOCKTYPE type, void* detail, void* writer) {
          return report(writer, [&](Writer& self) { self.enter(type, detail); });
        },
        .leave_block = [](MD_BLOCKTYPE type, void* detail, void* writer) {
          return report(writer, [&](Writer& self) { self.leave(type, detail); });
        },
        .enter_span = [](MD_SPANTYPE type, void* detail, void* writer) {
          return report(writer, [&](Writer& self) { self.enter(type, detail); });
        },
        .leave_span = [](MD_SPANTYPE type, void*, void* writer) {
          return report(writer, [&](Writer& self) { self.leave(type); });
        },
        .text = [](MD_TEXTTYPE type, const char* begin, MD_SIZE size, void* writer) {
          return report(writer, [&](Writer& self) { self.add(type, {begin, size}); });
        },
        .debug_log = nullptr,
        .syntax = nullptr,
    };
    // add_words() looks at the byte before a piece of text, so it must know where the text begins.
    source_ = text;
    const int result = md_parse(text.data(), static_cast<MD_SIZE>(text.size()), &parser, this);
    if (failure_) std::rethrow_exception(failure_);
    return result == 0;
  }

  // No exception may pass through the library. Any number but 0 ends it.
  template <class Act>
  static int report(void* writer, Act&& act) {
    Writer& self = *static_cast<Writer*>(writer);
    try {
      act(self);
    } catch (...) {
      self.failure_ = std::current_exception();
      return 1;
    }
    // True becomes 1 and stops md4c. The sizes of addresses count even where nothing is written
    // for them, as decoding and checking them takes time as well.
    return self.page_.html.size() + self.addresses_ > most_bytes;
  }

  // --- Blocks ---

  void enter(MD_BLOCKTYPE type, void* detail) {
    // A quotation mark at the start of a block is thus an opening one.
    before_ = 0;
    std::string& html = page_.html;
    switch (type) {
      case MD_BLOCK_DOC: break;
      case MD_BLOCK_QUOTE: html += "<blockquote>\n"; break;
      case MD_BLOCK_UL: html += "<ul>\n"; break;
      case MD_BLOCK_OL: {
        const unsigned start = static_cast<MD_BLOCK_OL_DETAIL*>(detail)->start;
        html += start == 1 ? "<ol>\n" : fmt::format("<ol start=\"{}\">\n", start);
        break;
      }
      case MD_BLOCK_LI: {
        const auto* item = static_cast<MD_BLOCK_LI_DETAIL*>(detail);
        html += "<li>";
        if (item->is_task) html += fmt::format("<input type=\"checkbox\"{} disabled> ", item->task_mark == ' ' ? "" : " checked");
        break;
      }
      case MD_BLOCK_HR: html += "<hr>\n"; break;
      case MD_BLOCK_H:
        // From here show() collects the heading's text as well. The opening tag needs the id made
        // of that text, so only its place is kept for now.
        heading_ = "";
        heading_begin_ = html.size();
        break;
      case MD_BLOCK_CODE: {
        const std::string language = text_of(static_cast<MD_BLOCK_CODE_DETAIL*>(detail)->lang);
        html += language.empty() ? "<pre><code>" : fmt::format("<pre><code class=\"language-{}\">", html::escaped(language));
        break;
      }
      // Raw HTML gets a paragraph, and its text comes through add(), where it is escaped.
      case MD_BLOCK_HTML:
      case MD_BLOCK_P: html += "<p>"; break;
      case MD_BLOCK_TH:
      case MD_BLOCK_TD: {
        // In the order of md4c's MD_ALIGN: default, left, center, right.
        static constexpr std::string_view sides[] = {"", " align=\"left\"", " align=\"center\"", " align=\"right\""};
        html += fmt::format("<{}{}>", name(type), sides[static_cast<MD_BLOCK_TD_DETAIL*>(detail)->align]);
        break;
      }
      default: html += fmt::format("<{}>\n", name(type));
    }
  }

  // Links and pictures that are still open are ended first, inside the block. Otherwise a picture
  // without an end would go on swallowing the text of later blocks.
  void leave(MD_BLOCKTYPE type, void* detail) {
    while (!open_.empty()) end_link();
    std::string& html = page_.html;
    switch (type) {
      case MD_BLOCK_DOC:
      case MD_BLOCK_HR: break;
      case MD_BLOCK_QUOTE: html += "</blockquote>\n"; break;
      case MD_BLOCK_UL: html += "</ul>\n"; break;
      case MD_BLOCK_OL: html += "</ol>\n"; break;
      case MD_BLOCK_LI: html += "</li>\n"; break;
      case MD_BLOCK_H: end_heading(static_cast<int>(static_cast<MD_BLOCK_H_DETAIL*>(detail)->level)); break;
      case MD_BLOCK_CODE: html += "</code></pre>\n"; break;
      case MD_BLOCK_HTML:
      case MD_BLOCK_P: html += "</p>\n"; break;
      default: html += fmt::format("</{}>\n", name(type));
    }
  }

  static std::string_view name(MD_BLOCKTYPE part_of_table) {
    switch (part_of_table) {
      case MD_BLOCK_THEAD: return "thead";
      case MD_BLOCK_TBODY: return "tbody";
      case MD_BLOCK_TR: return "tr";
      case MD_BLOCK_TH: return "th";
      case MD_BLOCK_TD: return "td";
      default: return "table";
    }
  }

  // Its address is made of its text.
  void end_heading(int level) {
    std::string text(text::trim(std::exchange(heading_, std::nullopt).value_or("")));
    std::string id = ids_.make(text);
    // The heading is the last thing in the page, so the insertion moves nothing but its own
    // content.
    page_.html.insert(heading_begin_, fmt::format("<h{} id=\"{}\">", level, id));
    page_.html += fmt::format("</h{}>\n", level);
    page_.headings.push_back({std::move(text), std::move(id), level});
  }

  // --- Within a paragraph ---

  static std::string_view name(MD_SPANTYPE type) {
    switch (type) {
      case MD_SPAN_EM: return "em";
      case MD_SPAN_STRONG: return "strong";
      case MD_SPAN_DEL: return "del";
      default: return "code";
    }
  }

  void enter(MD_SPANTYPE type, void* detail) {
    if (type == MD_SPAN_A) {
      const auto* link = static_cast<MD_SPAN_A_DETAIL*>(detail);
      addresses_ += link->href.size;
      const auto address = leads_to(text_of(link->href));
      // An entry is pushed even if no tag is written, so that each end finds its own beginning in
      // open_. Within a picture a link leaves only its text.
      open_.push_back(address && !picture_ ? Shown::link : Shown::text);
      if (open_.back() == Shown::link)
        page_.html += fmt::format("<a href=\"{}\"{}>", escaped_address(*address), title_of(link->title));
    } else if (type == MD_SPAN_IMG) {
      const auto* picture = static_cast<MD_SPAN_IMG_DETAIL*>(detail);
      const std::string url = text_of(picture->src);
      addresses_ += url.size();
      // A picture that may not be loaded shows its description as ordinary text, emphasis
      // included. A picture within a shown one adds its text to the outer one.
      open_.push_back(may_load(url) && !picture_ ? Shown::picture : Shown::text);
      if (open_.back() == Shown::picture) picture_ = {escaped_address(url), title_of(picture->title)};
    } else if (!picture_) {
      page_.html += fmt::format("<{}>", name(type));
    }
  }

  // Of some broken links the library reports the beginning or the end alone.
  void leave(MD_SPANTYPE type) {
    if (type == MD_SPAN_A || type == MD_SPAN_IMG) {
      // An end without a beginning is passed over: back() of an empty vector is undefined.
      if (!open_.empty()) end_link();
    } else if (!picture_) {
      page_.html += fmt::format("</{}>", name(type));
    }
  }

  void end_link() {
    const Shown last = open_.back();
    open_.pop_back();
    if (last == Shown::link) page_.html += "</a>";
    if (last != Shown::picture) return;
    // While a picture is shown, none within it is entered as Shown::picture, so picture_ is set
    // here. Clearing it lets later text go to the page again.
    const Picture picture = *std::exchange(picture_, std::nullopt);
    page_.html += fmt::format("<img src=\"{}\" alt=\"{}\"{}>", picture.address, html::escaped(picture.text), picture.title);
  }

  // Nothing for what is not to be followed.
  std::optional<std::string> leads_to(const std::string& written) const {
    // The order matters: an address of a site stays as written, and one within the page gets the
    // page's address in front, as "#later" becomes "w/a/b/p/x.md#later". Of the rest, what
    // is_web_address() recognises leads nowhere, and address_of_ decides the others.
    const std::string url(text::trim(written));
    if (is_address_of_site(url)) return url;
    if (url.starts_with('#')) return std::string(here_) + url;
    return is_web_address(url) ? std::nullopt : address_of_(url);
  }

  void add(MD_TEXTTYPE type, std::string_view text) {
    switch (type) {
      case MD_TEXT_NORMAL: return add_words(text);
      case MD_TEXT_ENTITY: return show(decoded(text));
      case MD_TEXT_NULLCHAR: return show("\uFFFD");
      case MD_TEXT_BR:
      case MD_TEXT_SOFTBR:
        before_ = 0;
        if (type == MD_TEXT_BR && !picture_) page_.html += "<br>";
        return show("\n");
      default: return show(text);
    }
  }

  void add_words(std::string_view text) {
    // What stands behind a backslash is meant as it is.
    if (!text.empty() && text.data() != source_.data() && text.data()[-1] == '\\') {
      // md4c leaves the backslash out and begins a new piece behind it. Only that one character
      // skips typeset(), so an escaped quotation mark stays straight while the words after it are
      // set as usual.
      show(text.substr(0, 1));
      text.remove_prefix(1);
    }
    std::size_t mark = notes_->empty() ? text.npos : text.find("[^");
    while (mark != text.npos) {
      const std::string_view label = footnote_label(text.substr(mark));
      const auto note = notes_->find(text::ascii_lower(label));
      if (note != notes_->end() && !picture_) {
        // before_ keeps the last character before the mark, so a quotation mark behind the number
        // can still close.
        show(typeset(text.substr(0, mark), before_));
        add_mark(*note);
        // Three more bytes are "[^" and "]": for "[^b]", 2 + 1 + 1 = 4 bytes go.
        text.remove_prefix(mark + label.size() + 3);
        mark = text.find("[^");
      } else {
        // No such note: the brackets stay in the text, which is shown with the next piece.
        mark = text.find("[^", mark + 2);
      }
    }
    show(typeset(text, before_));
  }

  void add_mark(const Note& note) {
    // The note's place in the map is the key. Only the first mark gets an id, since an id may
    // occur once in a page, and the link back from the note leads there.
    const auto [known, is_new] = numbers_.try_emplace(&note, order_.size() + 1);
    if (is_new) order_.push_back(&note);
    page_.html += fmt::format("<sup{0}><a href=\"{1}#fn-{2}\">{2}</a></sup>",
                              is_new ? fmt::format(" id=\"fnref-{}\"", known->second) : "", html::escaped(here_), known->second);
  }

  void show(std::string_view text) {
    if (picture_)
      picture_->text += text;
    else
      page_.html += html::escaped(text);
    // Unescaped, for end_heading() makes the id of it and contents() hands it on. The text of a
    // picture in a heading counts too.
    if (heading_) *heading_ += text;
  }

  const std::string_view here_;
  const LinkAddress& address_of_;
  RenderedMarkdown page_;
  std::size_t addresses_ = 0;  // bytes
  HeadingIds ids_;
  std::string_view source_;
  std::exception_ptr failure_;

  std::optional<std::string> heading_;  // the text of the one that is being read
  std::size_t heading_begin_ = 0;
  char32_t before_ = 0;      // the latest character of the paragraph
  enum class Shown { link, picture, text };
  std::vector<Shown> open_;  // links and pictures around the text
  struct Picture {
    std::string address, title{}, text{};
  };
  std::optional<Picture> picture_;  // within which is no place for anything but text

  const std::map<std::string, std::string, std::less<>>* notes_ = nullptr;
  // A note's number is its place here plus one.
  std::vector<const Note*> order_;
  std::map<const Note*, std::size_t> numbers_;
};

}  // namespace

json::Array RenderedMarkdown::contents(std::string_view here) const {
  json::Array contents;
  for (const MarkdownHeading& heading : headings) {
    if (heading.level != 2 && heading.level != 3) continue;
    // An id may hold other letters than ASCII, as "café-über" does, so it is encoded for the link.
    contents.push_back({{"href", fmt::format("{}#{}", here, percent_encode(heading.id))},
                        {"text", heading.text},
                        {"is_nested", heading.level == 3}});
  }
  return contents.size() < 2 ? json::Array() : contents;
}

RenderedMarkdown render_markdown(std::string_view text, std::string_view here, const LinkAddress& address_of) {
  const std::string valid = text::to_valid_utf8(text);
  if (auto page = Writer(here, address_of).write(valid)) return *std::move(page);
  return {.html = "<pre>" + html::escaped(valid) + "</pre>\n", .headings = {}};
}

std::string_view without_title(std::string_view body, std::string_view title) {
  const auto skip_breaks = [](std::string_view text) {
    return text.substr(std::min(text.find_first_not_of("\r\n"), text.size()));
  };
  const std::string_view text = skip_breaks(body);
  const auto line_of = [](std::string_view lines) { return lines.substr(0, std::min(lines.find('\n'), lines.size())); };
  const std::string_view line = line_of(text);
  const std::string_view next = line_of(text.substr(std::min(line.size() + 1, text.size())));
  title = text::trim(title);
  if (line.starts_with("# ") && text::trim(line.substr(2)) == title) return skip_breaks(text.substr(line.size()));
  // If nothing but blanks is there, npos + 1 is 0 and the underline is empty.
  const std::string_view underline = next.substr(0, next.find_last_not_of(" \t\r") + 1);
  // For "Plan\n====\n\nText", 4 + 1 + 4 bytes are skipped and then the breaks, which leaves
  // "Text".
  if (!title.empty() && text::trim(line) == title && !underline.empty() &&
      underline.find_first_not_of('=') == underline.npos)
    return skip_breaks(text.substr(line.size() + 1 + next.size()));
  return body;
}

}  // namespace orvane::web
