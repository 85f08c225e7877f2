#include "base/toml.h"

#include <algorithm>
#include <fmt/format.h>
#include <sstream>
#include <string>
#include <vector>

#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#define TOML_ENABLE_FORMATTERS 0
#include <toml++/toml.h>

namespace orvane::toml {
namespace {

json::Value to_json(const ::toml::node& node);

json::Object to_json(const ::toml::table& table) {
  // The library sorts by name.
  std::vector<std::pair<const ::toml::key*, const ::toml::node*>> members;
  for (const auto& [key, node] : table) members.emplace_back(&key, &node);
  std::ranges::sort(members, {}, [](const auto& member) {
    const auto& place = member.first->source().begin;
    return std::pair(place.line, place.column);
  });
  json::Object object(members.size());
  for (const auto& [key, node] : members) object.emplace(key->str(), to_json(*node));
  return object;
}

json::Value to_json(const ::toml::node& node) {
  return node.visit([](const auto& value) -> json::Value {
    using T = std::decay_t<decltype(value)>;
    if constexpr (std::is_same_v<T, ::toml::table>) {
      return to_json(value);
    } else if constexpr (std::is_same_v<T, ::toml::array>) {
      json::Array items;
      for (const ::toml::node& item : value) items.push_back(to_json(item));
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

}  // namespace

json::Object parse(std::string_view text) {
  const ::toml::parse_result result = ::toml::parse(text);
  if (result) return to_json(result.table());
  const auto& place = result.error().source().begin;
  throw ParseError(fmt::format("{} at line {} column {}", explanation(result.error().description()),
                               place.line, place.column));
}

}  // namespace orvane::toml
