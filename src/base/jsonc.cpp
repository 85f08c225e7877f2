/*
 * Reads JSON with comments and superfluous commas, and changes single values in such a text while
 * the rest keeps its form. visit_extras finds the extras, and to_json blanks them out for the
 * strict parser. A Document holds the text as written, a bare copy of the same length with
 * comments blanked, and the parsed value; places found in the bare copy are therefore used to cut
 * the text. Edits build a new text and hand it to change(), which renews all three, so places
 * found earlier must not be used after it.
 */
#include "base/jsonc.h"

#include <algorithm>
#include <fmt/format.h>
#include <stdexcept>

#include "base/text.h"

namespace orvane::jsonc {
namespace {

constexpr std::size_t none = std::string_view::npos;
constexpr std::string_view white_space = " \t\r\n";

// Behind the closing quote, or the end of a text that has none.
std::size_t end_of_string(std::string_view text, std::size_t at) {
  // `at` is on the opening quote. A backslash skips the character behind it, so an escaped quote
  // ends nothing.
  for (++at; at < text.size() && text[at] != '"'; ++at)
    if (text[at] == '\\') ++at;
  return std::min(at + 1, text.size());
}

// Calls `visit` with the beginning and end of every comment, and with the place of every comma that
// only a closing bracket follows. Stops at a comment without an end: no reader takes that text.
template <class Comment, class Comma>
void visit_extras(std::string_view text, Comment&& comment, Comma&& superfluous_comma) {
  // The last comma that stands behind a value, as long as nothing but white space and comments has
  // followed it.
  std::size_t comma = none;
  char previous = 0;
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at];
    const std::string_view two = text.substr(at, 2);
    if (two == "//" || two == "/*") {
      std::size_t end =
          two == "//" ? std::min(text.find('\n', at), text.size()) : text.find("*/", at + 2);
      if (end == none) return;
      if (two == "/*")
        end += 2;
      else if (text[end - 1] == '\r')
        --end;  // that belongs to the line break
      comment(at, end);
      at = end;
      continue;
    }
    if (white_space.find(c) != none) {
      ++at;
      continue;
    }
    if ((c == ']' || c == '}') && comma != none) superfluous_comma(comma);
    // A comma without a value before it is not reported, so [,] and [1,,] stay wrong for the
    // parser.
    const bool is_behind_value = previous != 0 && std::string_view("[{,:").find(previous) == none;
    comma = c == ',' && is_behind_value ? at : none;
    previous = c;
    // Strings are passed over whole; slashes, commas and brackets in them mean nothing.
    at = c == '"' ? end_of_string(text, at) : at + 1;
  }
}

constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";

std::string without_byte_order_mark(std::string_view text) {
  std::string result(text);
  if (text.starts_with(byte_order_mark))
    result.replace(0, byte_order_mark.size(), byte_order_mark.size(), ' ');
  return result;
}

// Behind the value that begins at `at`, in a valid text without comments.
std::size_t end_of_value(std::string_view text, std::size_t at) {
  // Counts brackets until the depth is 0 again. In `[1, "]"], 2` the bracket within the string is
  // skipped, and the result from 0 is 8.
  for (int depth = 0; at < text.size();) {
    const char c = text[at];
    if (c == '"') {
      at = end_of_string(text, at);
    } else if (c == '[' || c == '{') {
      ++depth;
      ++at;
      continue;
    } else if (c == ']' || c == '}') {
      --depth;
      ++at;
    } else if (depth > 0) {
      ++at;
      continue;
    } else {
      return std::min(text.find_first_of(",]} \t\r\n", at), text.size());
    }
    if (depth == 0) return at;
  }
  return at;
}

std::optional<std::size_t> index_in(std::string_view name) {
  // Nine digits fit into an unsigned long everywhere, so the conversion below cannot overflow.
  if (name.empty() || name.size() > 9 || name.find_first_not_of("0123456789") != none)
    return std::nullopt;
  return std::stoul(std::string(name));
}

Path joined(Path path, std::string_view name) {
  path.emplace_back(name);
  return path;
}

}  // namespace

// Extras become blanks instead of being cut out, and line breaks inside comments stay, so the line
// and column in an error of the parser are those of the original text.
std::string to_json(std::string_view text) {
  std::string plain = without_byte_order_mark(text);
  visit_extras(
      text,
      [&](std::size_t begin, std::size_t end) {
        for (; begin < end; ++begin)
          if (white_space.find(plain[begin]) == none) plain[begin] = ' ';
      },
      [&](std::size_t comma) { plain[comma] = ' '; });
  return plain;
}

json::Value parse(std::string_view text) {
  return json::parse(to_json(text));
}

// --- Finding one's way ---------------------------------------------------------------------------

struct Document::Child {
  std::string key;
  // For an item of a list `begin` and `value` are the same place.
  std::size_t begin;  // of the key, or of the item
  std::size_t value;
  std::size_t end;
  std::size_t comma;  // behind it, or none
};

struct Document::Container {
  std::size_t open;  // its brackets
  std::size_t close;
  std::vector<Child> children;
};

Document::Document(std::string text) {
  change(std::move(text));
}

// In a list the names of the path are indices. The result points into value_ and ends with the
// next change.
const json::Value* Document::find(const Path& path) const {
  const json::Value* value = &value_;
  for (const std::string& name : path) {
    if (const json::Array* items = value->if_array()) {
      const auto index = index_in(name);
      value = index && *index < items->size() ? &(*items)[*index] : nullptr;
    } else {
      value = json::find(*value, name);
    }
    if (!value) return nullptr;
  }
  return value;
}

// The path must exist, as index and key are used unchecked. Works together with container(): each
// finds its place through the parent, up to the empty path, which is the value of the whole.
std::size_t Document::value_place(const Path& path) const {
  if (path.empty()) return bare_.find_first_not_of(white_space);
  const Container around = container(Path(path.begin(), path.end() - 1));
  if (bare_[around.open] == '[') return around.children[*index_in(path.back())].value;
  // Of two members with one name the last counts.
  return std::find_if(around.children.rbegin(), around.children.rend(),
                      [&](const Child& child) { return child.key == path.back(); })
      ->value;
}

// Lists the direct members by scanning the bare text, which must hold a list or an object at
// `path`. Superfluous commas are still in that text, so the last child may have one too.
Document::Container Document::container(const Path& path) const {
  Container result{.open = value_place(path), .close = 0, .children = {}};
  const bool has_keys = bare_[result.open] == '{';
  std::size_t at = result.open + 1;
  for (;;) {
    at = bare_.find_first_not_of(white_space, at);
    if (bare_[at] == ']' || bare_[at] == '}') break;
    Child child{.key = {}, .begin = at, .value = at, .end = 0, .comma = none};
    if (has_keys) {
      const std::size_t key_end = end_of_string(bare_, at);
      // Parsed, not copied, so that a key written with escapes equals the same name in a path.
      child.key = json::parse(std::string_view(bare_).substr(at, key_end - at)).get_string();
      child.value = bare_.find_first_not_of(white_space, bare_.find(':', key_end) + 1);
    }
    child.end = end_of_value(bare_, child.value);
    at = bare_.find_first_not_of(white_space, child.end);
    if (bare_[at] == ',') child.comma = at++;
    result.children.push_back(std::move(child));
  }
  result.close = at;
  return result;
}

// The end of the line if only blanks and comments come before it, else the place itself.
std::size_t Document::rest_of_line(std::size_t from) const {
  const std::size_t next = std::min(bare_.find_first_not_of(" \t", from), bare_.size());
  return next == bare_.size() || bare_[next] == '\r' || bare_[next] == '\n' ? next : from;
}

// That of the line on which the place lies.
std::string Document::indentation(std::size_t place) const {
  const std::size_t line = place == 0 ? 0 : text_.rfind('\n', place - 1) + 1;
  return text_.substr(line, std::min(text_.find_first_not_of(" \t", line), text_.size()) - line);
}

// --- Changing ------------------------------------------------------------------------------------

std::string Document::written(const json::Value& value, const std::string& indent,
                              bool on_one_line) const {
  if (on_one_line) return json::write(value);
  // The first member of the whole shows by how much people indent here.
  std::string step = "  ";
  // A blank text has a value, the empty object, but no brackets for container() to find.
  if (value_.is_structured() && !text::is_blank(bare_) && !container({}).children.empty()) {
    const std::size_t first = container({}).children.front().begin;
    const std::string found = indentation(first);
    // The member must be the first thing on its line; behind a bracket on the same line it says
    // nothing about indentation.
    if (!found.empty() && text_.find_first_not_of(" \t", text_.rfind('\n', first) + 1) == first)
      step = found;
  }
  const std::string line_break = text_.find("\r\n") == none ? "\n" : "\r\n";
  const std::string lines = json::write_pretty(value);
  std::string result;
  // Each pair of blanks from write_pretty becomes one step. With tabs as step and indent, a line
  // at depth 2 gets three tabs. The first line gets no indent, because it goes on where the caller
  // writes it.
  for (const std::string_view line : text::split(lines, '\n')) {
    const std::size_t blanks = line.find_first_not_of(' ');
    if (!result.empty()) result += line_break + indent;
    for (std::size_t depth = 0; depth < blanks / 2; ++depth) result += step;
    result += line.substr(blanks);
  }
  return result;
}

// Adds a value before the child at `index`, or behind the last one when `index` is their number.
// `key` is given for objects and missing for lists.
void Document::insert(const Path& parent, std::size_t index, const std::optional<std::string>& key,
                      const json::Value& value) {
  const Container around = container(parent);
  const bool is_empty = around.children.empty();
  const std::string_view up_to_first =
      is_empty ? text::trim(text_)
               : std::string_view(text_).substr(around.open,
                                                around.children.front().begin - around.open);
  // One line stays one line, but for a text that holds nothing yet.
  const bool on_one_line = up_to_first.find('\n') == none && !(is_empty && parent.empty());
  const std::string gap = !on_one_line || text_.find("\": ") != none ? " " : "";
  const std::string line_break = text_.find("\r\n") == none ? "\n" : "\r\n";
  const std::string outer = indentation(around.open);

  std::string indent = is_empty ? outer : indentation(around.children.front().begin);
  if (is_empty && !on_one_line) {
    // As deep as the first member of a list is written.
    const std::string sample = written(json::Array{0}, outer, false);
    indent = sample.substr(sample.find('\n') + 1, sample.find('0') - sample.find('\n') - 1);
  }
  std::string added = key ? json::write(json::Value(*key)) + ":" + gap : "";
  added += written(value, indent, on_one_line);

  std::string text = text_;
  if (is_empty) {
    // Only the white space before the closing bracket is replaced, so a comment in an otherwise
    // empty container stays.
    const std::size_t place = text.find_last_not_of(white_space, around.close - 1) + 1;
    if (!on_one_line) added = line_break + indent + added + line_break + outer;
    text.replace(place, around.close - place, added);
  } else if (index == 0) {
    const std::size_t place = on_one_line ? around.open + 1 : rest_of_line(around.open + 1);
    text.insert(place, on_one_line ? added + "," + gap : line_break + indent + added + ",");
  } else {
    const Child& before = around.children[index - 1];
    const bool has_comma = before.comma != none;
    const std::size_t behind = has_comma ? before.comma + 1 : before.end;
    // If the member before has a comma, the new one gets one as well: either another member
    // follows, or people write one at the end here.
    added = (on_one_line ? gap : line_break + indent) + added + (has_comma ? "," : "");
    // The later place comes first, or the comma would shift it. `1 // x` becomes `1, // x` with
    // the new member on the next line, so the comment stays with its value.
    text.insert(on_one_line ? behind : rest_of_line(behind), added);
    if (!has_comma) text.insert(before.end, ",");
  }
  change(std::move(text));
}

void Document::set(const Path& path, const json::Value& value) {
  if (text::is_blank(bare_)) {
    // Without a line break the braces could end up inside a line comment that closes the text.
    const bool needs_line = !text_.empty() && text_.back() != '\n' && text_ != byte_order_mark;
    change(text_ + (needs_line ? "\n{}\n" : "{}\n"));
  }
  if (const json::Value* found = find(path)) {
    // A copy, because the calls below change the document and with it what `found` points to.
    const json::Value old = *found;
    if (old == value) return;
    if (old.is_object() && value.is_object()) {
      // Members are removed and set one by one, so those that stay the same keep their text and
      // comments.
      for (const auto& member : old.get_object())
        if (!json::find(value, member.key())) remove(joined(path, member.key()));
      for (const auto& member : value.get_object()) set(joined(path, member.key()), member.value());
    } else if (old.is_array() && value.is_array()) {
      set_items(path, old.get_array(), value.get_array());
    } else {
      const std::size_t place = value_place(path);
      const bool on_one_line = text::trim(text_).find('\n') == none && !path.empty();
      std::string text = text_;
      text.replace(place, end_of_value(bare_, place) - place,
                   written(value, indentation(place), on_one_line));
      change(std::move(text));
    }
    return;
  }
  // The path has a last name here: the empty one is found above, as the whole has a value.
  const Path parent(path.begin(), path.end() - 1);
  const json::Value* around = find(parent);
  // Missing parents are made from the inside out. Setting a.b.c to 1 in {} becomes setting a.b to
  // {"c":1}, then a to {"b":{"c":1}}, which is inserted.
  if (!around) return set(parent, json::Object{{path.back(), value}});
  if (around->is_object())
    return insert(parent, container(parent).children.size(), path.back(), value);
  // A list takes a new item only directly behind its last one; other indices end in the error
  // below.
  if (around->is_array() && index_in(path.back()) == around->get_array().size())
    return insert(parent, around->get_array().size(), std::nullopt, value);
  throw std::runtime_error(
      fmt::format("`{}` is present but not an object",
                  parent.empty() ? path.back() : fmt::format("{}", fmt::join(parent, "."))));
}

// Items that stay keep their text. One that is gone where a new one comes was changed.
void Document::set_items(const Path& path, const json::Array& old, const json::Array& items) {
  std::size_t place = 0;  // in the text; all before it is done
  std::size_t next = 0;   // in the new items
  for (std::size_t i = 0; i < old.size(); ++i) {
    const auto kept = std::find(items.begin() + next, items.end(), old[i]);
    if (kept != items.end()) {
      for (; items.begin() + next != kept; ++next) insert(path, place++, std::nullopt, items[next]);
      ++place;
      ++next;
    } else if (next < items.size() &&
               std::find(old.begin() + i, old.end(), items[next]) == old.end()) {
      set(joined(path, fmt::to_string(place++)), items[next++]);
    } else {
      remove(joined(path, fmt::to_string(place)));
    }
  }
  for (; next < items.size(); ++next) insert(path, place++, std::nullopt, items[next]);
}

bool Document::remove(const Path& path) {
  if (path.empty() || !find(path)) return false;
  const Path parent(path.begin(), path.end() - 1);
  const Container around = container(parent);
  const bool has_keys = bare_[around.open] == '{';
  const std::size_t value = value_place(path);
  // Looked up by place, not by key, so that of two members with one name the one that counts is
  // found.
  const auto child = std::ranges::find(around.children, value, &Child::value);
  const bool is_last = child + 1 == around.children.end();

  // Begins with the blanks in front and the comma behind. A member that has its lines to itself
  // takes them along, with a comment behind it. Within a line the blanks behind go instead, so [1,
  // 2, 3] without the 2 is [1, 3].
  std::size_t begin = text_.find_last_not_of(" \t", child->begin - 1) + 1;
  std::size_t end = child->comma == none ? child->end : child->comma + 1;
  const bool starts_line = begin == 0 || text_[begin - 1] == '\n';
  const std::size_t line_end = rest_of_line(end);
  const bool ends_line =
      line_end == text_.size() || text_[line_end] == '\r' || text_[line_end] == '\n';
  if (starts_line && ends_line) {
    end = std::min(text_.find('\n', line_end), text_.size() - 1) + 1;
  } else if (!is_last) {
    begin = child->begin;
    end = std::min(text_.find_first_not_of(" \t", end), text_.size());
  }
  std::string text = text_;
  // The comma erased next lies before `begin`, so its place still holds after this.
  text.erase(begin, end - begin);
  // The comma before the last member goes too, unless people write one there.
  if (is_last && child->comma == none && child != around.children.begin())
    text.erase((child - 1)->comma, 1);
  // When the last member is gone and no comment is left, the brackets close up to {} or [].
  if (around.children.size() == 1) {
    const std::size_t close = around.close - (end - begin);
    if (text.find_first_not_of(white_space, around.open + 1) == close)
      text.erase(around.open + 1, close - around.open - 1);
  }
  change(std::move(text));
  // Not for lists, where the next item has taken over the index and would be removed too.
  if (has_keys) remove(path);  // a second one of the same name would count now
  return true;
}

void Document::change(std::string text) {
  std::string bare = without_byte_order_mark(text);
  visit_extras(
      text,
      [&](std::size_t begin, std::size_t end) {
        // Unlike in to_json, line breaks in comments are blanked too, so rest_of_line passes over
        // a comment of several lines. The commas stay, because container() records them.
        bare.replace(begin, end - begin, end - begin, ' ');
      },
      [](std::size_t) {});
  // A text that cannot be parsed throws here, before the three fields are touched, so the document
  // stays as it was.
  value_ = text::is_blank(bare) ? json::Value(json::Object()) : parse(text);
  text_ = std::move(text);
  bare_ = std::move(bare);
}

}  // namespace orvane::jsonc
