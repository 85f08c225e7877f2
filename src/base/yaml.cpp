#include "base/yaml.h"

#include <fmt/format.h>
#include <yaml.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/text.h"

namespace orvane::yaml {
namespace {

// --- Reading -------------------------------------------------------------------------------------

constexpr std::size_t max_depth = 128;
constexpr std::size_t max_nodes = 250'000;
// Aliases of aliases grow without end, and those of a long text as well. A value is copied once for its anchor, and
// again for each alias.
constexpr std::size_t max_copied_nodes = 10'000;
constexpr std::size_t bytes_of_a_node = 256;

constexpr std::string_view nulls[] = {"", "~", "null", "Null", "NULL"};
constexpr std::string_view truths[] = {"true", "True", "TRUE"};
constexpr std::string_view untruths[] = {"false", "False", "FALSE"};
constexpr std::string_view endless[] = {".inf",  ".Inf", ".INF", "-.inf", "-.Inf",
                                        "-.INF", ".nan", ".NaN", ".NAN"};

bool is_one_of(const auto& words, std::string_view text) {
  return std::ranges::count(words, text) > 0;
}

std::string_view view(const unsigned char* text) {
  return text ? reinterpret_cast<const char*>(text) : std::string_view();
}

std::optional<json::Value> truth(std::string_view text) {
  if (is_one_of(truths, text)) return true;
  if (is_one_of(untruths, text)) return false;
  return std::nullopt;
}

std::optional<json::Value> real(std::string_view text) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  if (is_one_of(endless, text)) return json::Value(nullptr);
  // "inf" and "nan" are numbers to the library.
  if (text.find_first_not_of("0123456789.eE+-") != text.npos) return std::nullopt;
  double number = 0;
  const char* end = text.data() + text.size();
  const auto [stop, failed] = std::from_chars(text.data(), end, number);
  return failed == std::errc() && stop == end ? std::optional<json::Value>(number) : std::nullopt;
}

std::size_t height(const json::Value& value) {
  std::size_t highest = 0;
  if (const json::Array* items = value.if_array()) {
    for (const json::Value& item : *items) highest = std::max(highest, height(item));
  } else if (const json::Object* members = value.if_object()) {
    for (const auto& member : *members) highest = std::max(highest, height(member.value()));
  } else {
    return 0;
  }
  return highest + 1;
}

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {
    if (!yaml_parser_initialize(&parser_)) throw std::bad_alloc();
    yaml_parser_set_encoding(&parser_, YAML_UTF8_ENCODING);
    yaml_parser_set_input_string(&parser_, reinterpret_cast<const unsigned char*>(text.data()),
                                 text.size());
  }
  ~Reader() {
    yaml_event_delete(&event_);
    yaml_parser_delete(&parser_);
  }
  Reader(const Reader&) = delete;
  Reader& operator=(const Reader&) = delete;

  json::Value document() {
    json::Value result;
    bool has_begun = false;
    for (next(); event_.type != YAML_STREAM_END_EVENT; next()) {
      if (event_.type == YAML_DOCUMENT_START_EVENT) {
        if (std::exchange(has_begun, true)) fail("more than one YAML document is not supported");
      } else if (event_.type != YAML_STREAM_START_EVENT && event_.type != YAML_DOCUMENT_END_EVENT) {
        result = node(0);
      }
    }
    return result;
  }

 private:
  struct Anchored {
    json::Value value;
    std::size_t nodes;
  };

  void next() {
    yaml_event_delete(&event_);
    if (yaml_parser_parse(&parser_, &event_)) return;
    if (parser_.error == YAML_MEMORY_ERROR) throw std::bad_alloc();
    yaml_mark_t mark = parser_.problem_mark;
    if (parser_.error == YAML_READER_ERROR) {
      const std::string_view before = text_.substr(0, parser_.problem_offset);
      mark.line = static_cast<std::size_t>(std::ranges::count(before, '\n'));
      const std::size_t line_start = before.rfind('\n') + 1;  // npos + 1 is 0
      mark.column = text::count_code_points(before.substr(line_start));
    }
    fail(parser_.problem, mark);
  }

  [[noreturn]] void fail(std::string_view message, const yaml_mark_t& mark) const {
    throw Error(fmt::format("{} at line {} column {}", message, mark.line + 1, mark.column + 1));
  }
  [[noreturn]] void fail(std::string_view message) const { fail(message, event_.start_mark); }

  void count(std::size_t nodes) {
    nodes_ += nodes;
    if (nodes_ > max_nodes) refuse_size(fmt::format("frontmatter has more than {} YAML nodes", max_nodes));
  }
  void count_copy(std::size_t nodes) {
    copied_nodes_ += nodes;
    if (copied_nodes_ > max_copied_nodes)
      refuse_size(fmt::format("frontmatter repeats more than {} YAML nodes", max_copied_nodes));
  }
  [[noreturn]] void refuse_size(const std::string& message) const {
    throw TooLarge(fmt::format("{} at line {} column {}", message, event_.start_mark.line + 1,
                               event_.start_mark.column + 1));
  }
  void check_depth(std::size_t depth) const {
    if (depth > max_depth) fail("recursion limit exceeded");
  }

  // The node that begins with the present event; its last event is the present one then.
  json::Value node(std::size_t depth) {
    const std::size_t nodes_before = nodes_;
    std::string anchor, tag;
    json::Value value;
    switch (event_.type) {
      case YAML_ALIAS_EVENT: return alias(depth);
      case YAML_SCALAR_EVENT:
        anchor = view(event_.data.scalar.anchor);
        tag = view(event_.data.scalar.tag);
        count(1 + event_.data.scalar.length / bytes_of_a_node);
        value = scalar(tag);
        break;
      case YAML_SEQUENCE_START_EVENT:
        anchor = view(event_.data.sequence_start.anchor);
        tag = view(event_.data.sequence_start.tag);
        count(1);
        check_depth(depth + 1);
        value = sequence(depth + 1);
        break;
      case YAML_MAPPING_START_EVENT:
        anchor = view(event_.data.mapping_start.anchor);
        tag = view(event_.data.mapping_start.tag);
        count(1);
        check_depth(depth + 1);
        value = mapping(depth + 1);
        break;
      default: fail("unexpected YAML event");
    }
    if (tag.starts_with('!')) {
      json::Object tagged;
      tagged.emplace(tag, std::move(value));
      value = std::move(tagged);
    }
    if (!anchor.empty()) {
      const std::size_t nodes = nodes_ - nodes_before;
      count_copy(nodes);
      anchors_[anchor] = {value, nodes};
    }
    return value;
  }

  json::Value alias(std::size_t depth) {
    const auto found = anchors_.find(view(event_.data.alias.anchor));
    if (found == anchors_.end()) fail("unknown anchor");
    count(found->second.nodes);  // also for an anchor around it
    count_copy(found->second.nodes);
    check_depth(depth + height(found->second.value));
    return found->second.value;
  }

  json::Value sequence(std::size_t depth) {
    json::Array items;
    for (next(); event_.type != YAML_SEQUENCE_END_EVENT; next()) items.push_back(node(depth));
    return items;
  }

  json::Value mapping(std::size_t depth) {
    json::Object members;
    std::set<std::string> keys;  // as JSON: 1 and "1" are two keys, of which the last counts
    for (next(); event_.type != YAML_MAPPING_END_EVENT; next()) {
      const yaml_mark_t mark = event_.start_mark;
      const json::Value key = node(depth);
      std::string text = json::write(key);
      if (key.is_null() || key.is_structured()) fail("key must be a string", mark);
      if (!keys.insert(text).second) fail("duplicate entry with key " + text, mark);
      if (key.is_string()) text = key.get_string();
      next();
      members[text] = node(depth);
    }
    return members;
  }

  json::Value scalar(std::string_view tag) const {
    constexpr std::string_view standard = "tag:yaml.org,2002:";
    const std::string_view text(reinterpret_cast<const char*>(event_.data.scalar.value),
                                event_.data.scalar.length);
    const auto or_fail = [&](const std::optional<json::Value>& value, std::string_view expected) {
      if (!value) fail(fmt::format("invalid value: `{}`, expected {}", text, expected));
      return *value;
    };
    if (tag.starts_with(standard)) {
      tag.remove_prefix(standard.size());
      if (tag == "int") return or_fail(integer(text), "an integer");
      if (tag == "bool") return or_fail(truth(text), "a boolean");
      if (tag == "float") return or_fail(real(text), "a float");
      if (tag == "null") {
        if (text.empty() || !is_one_of(nulls, text)) or_fail({}, "null");
        return nullptr;
      }
      return json::Value(text);
    }
    const bool is_plain = event_.data.scalar.style == YAML_PLAIN_SCALAR_STYLE;
    return is_plain && (tag.empty() || tag.starts_with('!')) ? plain(text) : json::Value(text);
  }

  json::Value plain(std::string_view text) const {
    if (is_one_of(nulls, text)) return nullptr;
    if (const auto value = truth(text)) return *value;
    if (const auto value = integer(text)) return *value;
    if (!has_leading_zero(text))
      if (const auto value = real(text)) return *value;
    return json::Value(text);
  }

  // 007 is a name for somebody.
  static bool has_leading_zero(std::string_view text) {
    if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
    return text.size() > 1 && text[0] == '0' && text.find_first_not_of("0123456789") == text.npos;
  }

  // Nothing for a text that is no integer. One that is too large must not lose its last digits as a
  // real number, unless it is so long that nobody counted them.
  std::optional<json::Value> integer(std::string_view text) const {
    constexpr std::size_t most_digits = 38;
    constexpr std::uint64_t highest = std::numeric_limits<std::int64_t>::max();
    if (has_leading_zero(text)) return std::nullopt;
    std::string_view digits = text;
    const bool is_negative = digits.starts_with('-');
    if (is_negative || digits.starts_with('+')) digits.remove_prefix(1);
    int base = 10;
    for (const auto& [prefix, other] : {std::pair("0x", 16), std::pair("0o", 8), std::pair("0b", 2)})
      if (digits.starts_with(prefix)) base = other;
    if (base != 10) digits.remove_prefix(2);

    std::uint64_t number = 0;
    const char* end = digits.data() + digits.size();
    const auto [stop, failed] = std::from_chars(digits.data(), end, number, base);
    if (failed == std::errc::invalid_argument || stop != end) return std::nullopt;
    if (failed != std::errc() || (is_negative && number > highest + 1)) {
      if (digits.size() > most_digits) return std::nullopt;
      fail(fmt::format("integer `{}` does not fit in 64 bits", text));
    }
    if (is_negative) return static_cast<std::int64_t>(0 - number);
    if (number <= highest) return static_cast<std::int64_t>(number);
    return number;
  }

  std::string_view text_;
  yaml_parser_t parser_{};
  yaml_event_t event_{};
  std::size_t nodes_ = 0;
  std::size_t copied_nodes_ = 0;
  std::map<std::string, Anchored, std::less<>> anchors_;
};

// --- Writing -------------------------------------------------------------------------------------

// Readers look for the colon behind a key in 1024 characters; longer ones stand behind a "?".
constexpr std::size_t longest_simple_key = 1000;

// What may not stand in a text as it is: nobody would see it, or it would end the line.
bool is_special(char32_t c) {
  return text::is_control(c) || c == 0x2028 || c == 0x2029 || c == 0xFEFF || (c & 0xFFFE) == 0xFFFE;
}

bool has_special(std::string_view text, std::string_view allowed = {}) {
  while (!text.empty())
    if (const char32_t c = text::next_code_point(text);
        is_special(c) && (c > 0x7F || allowed.find(static_cast<char>(c)) == allowed.npos))
      return true;
  return false;
}

// Begins with a letter, so that nobody takes it for a number or a date, and is no word of YAML.
bool is_plain(std::string_view text) {
  constexpr std::string_view words[] = {"true", "false", "null", "yes", "no", "on", "off", "y", "n"};
  const auto first = static_cast<unsigned char>(text.empty() ? '-' : text[0]);
  return (std::isalpha(first) || first == '_' || first == '/' || first > 0x7F) &&
         !text.ends_with(' ') && !text.ends_with(':') && text.find(": ") == text.npos &&
         text.find(" #") == text.npos && !has_special(text) &&
         !is_one_of(words, text::ascii_lower(text));
}

// Several lines that can stand as they are.
bool is_block(std::string_view text) {
  return text.find('\n') != text.npos && !text.starts_with('\n') && !text.ends_with('\n') &&
         !text.starts_with(' ') && !text.starts_with('\t') && !has_special(text, "\n\t");
}

void write_quoted(std::string& out, std::string_view text) {
  out += '"';
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    if (c == '"' || c == '\\') out.append(1, '\\').append(1, static_cast<char>(c));
    else if (c == '\n') out += "\\n";
    else if (c == '\t') out += "\\t";
    else if (is_special(c)) out += fmt::format("\\U{:08X}", static_cast<unsigned>(c));
    else text::append_code_point(out, c);
  }
  out += '"';
}

void write_text(std::string& out, std::string_view text, std::size_t indent) {
  if (is_plain(text)) {
    out += text;
  } else if (indent > 0 && is_block(text)) {
    out += "|-";
    for (const std::string_view line : text::split(text, '\n')) {
      out += '\n';
      if (!line.empty()) out.append(indent, ' ').append(line);
    }
  } else {
    write_quoted(out, text);
  }
}

void write_scalar(std::string& out, const json::Value& value, std::size_t indent) {
  if (value.is_string()) write_text(out, value.get_string(), indent);
  else out += json::write(value);  // numbers, true, null, [] and {} are the same in both
}

bool has_members(const json::Value& value) {
  return (value.is_object() && !value.get_object().empty()) ||
         (value.is_array() && !value.get_array().empty());
}

// Whole lines, each behind `indent` blanks.
void write_lines(std::string& out, const json::Value& value, std::size_t indent) {
  if (!has_members(value)) {
    out.append(indent, ' ');
    write_scalar(out, value, indent);
    out += '\n';
  } else if (const json::Array* items = value.if_array()) {
    for (const json::Value& item : *items) {
      const std::size_t start = out.size();
      write_lines(out, item, indent + 2);
      out[start + indent] = '-';
    }
  } else {
    for (const auto& member : value.get_object()) {
      out.append(indent, ' ');
      if (member.key().size() > longest_simple_key) out += "? ";
      write_text(out, member.key(), 0);
      if (member.key().size() > longest_simple_key) out.append(1, '\n').append(indent, ' ');
      out += ':';
      if (has_members(member.value())) {
        out += '\n';
        write_lines(out, member.value(), indent + 2);
      } else {
        out += ' ';
        write_scalar(out, member.value(), indent + 2);
        out += '\n';
      }
    }
  }
}

}  // namespace

json::Value read(std::string_view text) {
  if (text.empty()) return nullptr;  // the parser takes no null pointer
  return Reader(text).document();
}

std::string write(const json::Value& value) {
  std::string out;
  write_lines(out, value, 0);
  return out;
}

}  // namespace orvane::yaml
