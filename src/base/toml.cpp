#include "base/toml.h"

#include <algorithm>
#include <cctype>
#include <fmt/format.h>
#include <sstream>
#include <string>
#include <vector>

#include "base/text.h"

// The library states what it expects of a header's first letter where others would ask.
namespace orvane::toml {
struct BrokenExpectation {};
}
#define TOML_ASSERT(expectation) \
  do {                           \
    if (!(expectation)) throw orvane::toml::BrokenExpectation(); \
  } while (false)
#undef NDEBUG  // it would have the compiler rely on them

#define TOML_HEADER_ONLY 1
#define TOML_MAX_NESTED_VALUES 64
#define TOML_EXCEPTIONS 0
#define TOML_ENABLE_FORMATTERS 0
#include <toml++/toml.h>

namespace orvane::toml {
namespace {

// Everybody who reads such an object goes down into it by calls.
constexpr std::size_t most_levels = 128;
// Each part of a dotted key is a table in a table.
constexpr std::size_t most_parts_of_a_key = 64;

constexpr const char* too_deep = "tables are nested too deeply at line {} column {}";

// Behind the string that begins at `at`.
std::size_t end_of_string(std::string_view text, std::size_t at) {
  const char quote = text[at];
  const std::string fence(3, quote);
  const bool is_long = text.substr(at).starts_with(fence);
  const std::string_view close = std::string_view(fence).substr(0, is_long ? 3 : 1);
  for (at += close.size(); at < text.size(); ++at) {
    if (quote == '"' && text[at] == '\\') {
      ++at;
    } else if (text.substr(at).starts_with(close)) {
      at += close.size();
      // Two more may stand before those that end a long one.
      for (int more = 0; is_long && more < 2 && at < text.size() && text[at] == quote; ++more) ++at;
      return at;
    } else if (!is_long && text[at] == '\n') {
      return at;
    }
  }
  return text.size();
}

// Before the library makes the tables: to free thousands of them, each in another, overflows the stack.
void check_keys(std::string_view text) {
  std::size_t parts = 0;
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at];
    if (c == '"' || c == '\'') {
      at = end_of_string(text, at);
      continue;
    }
    if (c == '#') {
      at = std::min(text.find('\n', at), text.size());
      continue;
    }
    ++at;
    if (std::string_view("\n=,[]{}").find(c) != std::string_view::npos) parts = 0;
    if (c != '.' || ++parts <= most_parts_of_a_key) continue;
    const std::string_view before = text.substr(0, at);
    throw ParseError(fmt::format(too_deep, 1 + std::ranges::count(before, '\n'),
                                 at - (before.rfind('\n') + 1)));  // npos + 1 is 0
  }
}

json::Value to_json(const ::toml::node& node, std::size_t level);

json::Object to_json(const ::toml::table& table, std::size_t level) {
  const auto& begin = table.source().begin;
  if (level > most_levels) throw ParseError(fmt::format(too_deep, begin.line, begin.column));
  // The library sorts by name.
  std::vector<std::pair<const ::toml::key*, const ::toml::node*>> members;
  for (const auto& [key, node] : table) members.emplace_back(&key, &node);
  std::ranges::sort(members, {}, [](const auto& member) {
    const auto& place = member.first->source().begin;
    return std::pair(place.line, place.column);
  });
  json::Object object(members.size());
  for (const auto& [key, node] : members) object.emplace(key->str(), to_json(*node, level + 1));
  return object;
}

json::Value to_json(const ::toml::node& node, std::size_t level) {
  return node.visit([level](const auto& value) -> json::Value {
    using T = std::decay_t<decltype(value)>;
    if constexpr (std::is_same_v<T, ::toml::table>) {
      return to_json(value, level);
    } else if constexpr (std::is_same_v<T, ::toml::array>) {
      json::Array items;
      for (const ::toml::node& item : value) items.push_back(to_json(item, level + 1));
      return items;
    } else if constexpr (::toml::is_date<T> || ::toml::is_time<T> || ::toml::is_date_time<T>) {
      std::ostringstream text;
      text << value.get();
      return json::Value(text.str());
    } else {
      return json::Value(value.get());
    }
  });
}

// The library quotes what it met, which may be a piece of a password. Names of keys are none.
std::string_view explanation(std::string_view description) {
  if (description.find(": cannot redefine ") != description.npos) return description;
  return description.substr(0, description.find(':'));
}

// The first header that begins with no name: "[", "[.a]", "[ # later".
[[noreturn]] void refuse_header(std::string_view text) {
  std::size_t number = 0;
  for (const std::string_view line : text::split(text, '\n')) {
    ++number;
    const std::size_t bracket = line.find_first_not_of(" \t");
    if (bracket == line.npos || line[bracket] != '[') continue;
    const std::size_t name = std::min(line.find_first_not_of("[ \t", bracket), line.size());
    const bool has_name = name < line.size() && (std::isalnum(static_cast<unsigned char>(line[name])) ||
                                                 std::string_view("_-\"'").find(line[name]) != std::string_view::npos);
    if (!has_name) throw ParseError(fmt::format("Error while parsing table header at line {} column {}", number, name + 1));
  }
  throw ParseError("Error while parsing table header at line 1 column 1");
}

::toml::parse_result parse_with_library(std::string_view text) {
  try {
    return ::toml::parse(text);
  } catch (const BrokenExpectation&) {
    refuse_header(text);
  }
}

}  // namespace

json::Object parse(std::string_view text) {
  check_keys(text);
  const ::toml::parse_result result = parse_with_library(text);
  if (result) return to_json(result.table(), 0);
  const auto& place = result.error().source().begin;
  throw ParseError(fmt::format("{} at line {} column {}", explanation(result.error().description()),
                               place.line, place.column));
}

}  // namespace orvane::toml
