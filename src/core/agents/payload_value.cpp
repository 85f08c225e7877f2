#include "core/agents/payload_value.h"

#include <algorithm>

namespace orvane {

json::Value value_at(const json::Value& payload, std::string_view path) {
  if (path.empty()) return payload;
  if (const json::Array* items = payload.if_array()) {
    json::Array found;
    for (const json::Value& item : *items)
      if (json::Value value = value_at(item, path); !value.is_null())
        found.push_back(std::move(value));
    return found.empty() ? json::Value() : json::Value(std::move(found));
  }
  const std::size_t dot = std::min(path.find('.'), path.size());
  const json::Value* member = json::find(payload, path.substr(0, dot));
  return member ? value_at(*member, path.substr(std::min(dot + 1, path.size()))) : json::Value();
}

}  // namespace orvane
