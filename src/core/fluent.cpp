/*
 * Splits a catalog into messages and turns a message's value into text in two steps. `Parser`
 * reads the value front to back by recursive descent into a tree of elements, where each variant
 * of a choice holds a pattern of its own. `append` then walks the tree, puts in the arguments and
 * follows one variant of each choice. Ids, argument names and variant keys stay views into the
 * catalog, so its text must outlive messages and patterns.
 */
#include "core/fluent.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "base/text.h"

namespace orvane::fluent {
namespace {

class Parser {
 public:
  explicit Parser(std::string_view value) : rest_(value) {}

  Pattern whole() {
    Pattern result = pattern();
    skip_blank();
    if (!rest_.empty()) fail();
    return result;
  }

 private:
  // Ends before a closing brace and before a line that begins the next variant.
  Pattern pattern() {
    Pattern result;
    std::string text;
    std::optional<std::size_t> indent;
    const auto end_text = [&] {
      if (!text.empty()) result.push_back({.text = std::exchange(text, {})});
    };
    take_while(" ");
    while (!rest_.empty() && rest_.front() != '}') {
      if (rest_.front() == '{') {
        end_text();
        result.push_back(placeable());
      } else if (rest_.front() == '\n') {
        // Takes the line break, the blank lines after it and the next line's indentation in one
        // go. If that line begins with one of these characters, the blank is dropped and the
        // pattern ends.
        const std::string_view blank = skip_blank();
        if (rest_.empty() || std::string_view("[*}.").find(rest_.front()) != std::string_view::npos)
          break;
        const std::size_t blanks = blank.size() - blank.rfind('\n') - 1;
        // The first continued line sets the indentation that later lines lose: after 4 blanks
        // here, a line with 6 keeps 2, and one with 2 keeps none.
        if (!indent) indent = blanks;
        if (result.empty() && text.empty()) continue;
        text.append(static_cast<std::size_t>(std::ranges::count(blank, '\n')), '\n');
        text.append(blanks - std::min(blanks, *indent), ' ');
      } else {
        text += take_until("{}\n");
      }
    }
    // Trims the last stretch alone, since blanks before a placeable are already in an element. If
    // the stretch is all blanks, npos + 1 is 0 and it goes entirely.
    text.erase(text.find_last_not_of(' ') + 1);
    end_text();
    return result;
  }

  // { "text" }, { $name } or { $name -> [key] pattern *[key] pattern }
  Element placeable() {
    Element element;
    expect("{");
    skip_blank();
    if (take("\"")) {
      element.text = rest_of_literal();
    } else {
      expect("$");
      element.argument = name();
      skip_blank();
      if (take("->")) element.variants = variants();
    }
    skip_blank();
    expect("}");
    return element;
  }

  // A variant's pattern stops by itself before a closing brace or a line with the next key, so the
  // loop needs no separator. Input that ends early fails at the missing `[`.
  std::vector<Variant> variants() {
    std::vector<Variant> result;
    for (skip_blank(); !rest_.starts_with('}'); skip_blank()) {
      const bool is_default = take("*");
      expect("[");
      const std::string_view key = name();
      expect("]");
      result.push_back({key, is_default, pattern()});
    }
    // `choose` follows the default without checking that there is one, so exactly one must be
    // written.
    if (std::ranges::count(result, true, &Variant::is_default) != 1) fail();
    return result;
  }

  std::string rest_of_literal() {
    std::string text;
    for (;;) {
      text += take_until("\"\\\n");
      if (take("\"")) return text;
      if (take("\\\"")) text += '"';
      else if (take("\\\\")) text += '\\';
      else if (take("\\u")) text::append_code_point(text, code_point(4));
      else fail();
    }
  }

  // from_chars stops at the first character that is no hex digit, so "00G0" ends short of `end`
  // and fails, as does input with too few digits left.
  char32_t code_point(std::size_t digits) {
    std::uint32_t value = 0;
    const std::string_view text = rest_.substr(0, digits);
    const char* end = text.data() + text.size();
    if (text.size() < digits || std::from_chars(text.data(), end, value, 16).ptr != end) fail();
    rest_.remove_prefix(digits);
    return value;
  }

  std::string_view name() {
    const std::string_view result =
        take_while("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_");
    if (result.empty()) fail();
    return result;
  }

  std::string_view take_first(std::size_t size) {
    // A search that finds nothing passes npos, which substr cuts down to the rest. The prefix to
    // remove is therefore the result's size, not `size`.
    const std::string_view result = rest_.substr(0, size);
    rest_.remove_prefix(result.size());
    return result;
  }
  std::string_view take_while(std::string_view characters) {
    return take_first(rest_.find_first_not_of(characters));
  }
  std::string_view take_until(std::string_view characters) {
    return take_first(rest_.find_first_of(characters));
  }
  std::string_view skip_blank() { return take_while(" \n"); }
  bool take(std::string_view text) {
    if (!rest_.starts_with(text)) return false;
    rest_.remove_prefix(text.size());
    return true;
  }
  void expect(std::string_view text) {
    if (!take(text)) fail();
  }
  [[noreturn]] void fail() const { throw Error(fmt::format("malformed value at: {}", rest_)); }

  std::string_view rest_;
};

const Argument& argument(const Arguments& arguments, std::string_view name) {
  const auto found = std::ranges::find(arguments, name, &Argument::name);
  if (found == arguments.end()) throw Error(fmt::format("no argument {}", name));
  return *found;
}

const Pattern& choose(const std::vector<Variant>& variants, const Argument& by, Singular singular) {
  const Variant* otherwise = nullptr;
  // The first match in written order wins, by exact text or by `one` for a singular number. The
  // default is taken after the loop, wherever it stands in the list.
  for (const Variant& variant : variants) {
    if (variant.key == by.text || (variant.key == "one" && by.number && singular(*by.number)))
      return variant.pattern;
    if (variant.is_default) otherwise = &variant;
  }
  return otherwise->pattern;
}

void append(std::string& out, const Pattern& pattern, const Arguments& arguments,
            Singular singular) {
  for (const Element& element : pattern) {
    if (element.argument.empty()) {
      out += element.text;
      continue;
    }
    const Argument& value = argument(arguments, element.argument);
    if (element.variants.empty()) out += value.text;
    else append(out, choose(element.variants, value, singular), arguments, singular);
  }
}

}  // namespace

std::vector<Message> messages(std::string_view catalog) {
  std::vector<Message> result;
  bool in_message = false;
  for (const std::string_view line : text::split(catalog, '\n')) {
    if (line.empty()) continue;
    if (line.front() == '#') {
      // A comment ends the message, so an indented line after it continues nothing and fails
      // below.
      in_message = false;
    } else if (line.front() == ' ' && in_message) {
      std::string_view& value = result.back().value;
      // Stretches the view from the value's start to the end of this line, with the line breaks
      // and blank lines between. This needs `split` to return views into the catalog itself.
      value = {value.data(), line.data() + line.size()};
    } else {
      const std::string_view id = line.substr(0, line.find(' '));
      if (!line.substr(id.size()).starts_with(" ="))
        throw Error(fmt::format("no message: {}", line));
      std::string_view value = line.substr(id.size() + 2);
      if (value.starts_with(' ')) value.remove_prefix(1);
      result.push_back({id, value});
      in_message = true;
    }
  }
  return result;
}

Pattern parse(std::string_view value) { return Parser(value).whole(); }

std::string format(const Pattern& pattern, const Arguments& arguments, Singular singular) {
  std::string result;
  append(result, pattern, arguments, singular);
  return result;
}

}  // namespace orvane::fluent
