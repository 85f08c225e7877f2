#include "core/agents/records.h"

#include <algorithm>

#include "base/time.h"
#include "core/prompts.h"

namespace orvane::transcripts {

std::string_view uuid_in(std::string_view name) {
  constexpr std::size_t length = 36;
  name = name.substr(0, name.find('_'));
  return name.substr(name.size() - std::min(length, name.size()));
}

const json::Value& member(const json::Value& value, std::string_view name) {
  static const json::Value none;
  const json::Value* found = json::find(value, name);
  return found ? *found : none;
}

std::string message_text(const json::Value* content) {
  if (!content) return {};
  if (const json::String* text = content->if_string()) return std::string(*text);
  std::string all;
  if (const json::Array* parts = content->if_array())
    for (const json::Value& part : *parts)
      if (const auto text = message_part_text(part); text && !text->empty())
        all.append(all.empty() ? "" : "\n").append(*text);
  return all;
}

std::string time_of_millis(std::int64_t millis) {
  constexpr std::int64_t year_10000 = 253'402'300'800'000;
  return millis >= 0 && millis < year_10000 ? rfc3339(millis * 1000) : "";
}

std::string time_of_millis(const json::Value* millis) {
  return millis && millis->is_int64() ? time_of_millis(millis->get_int64()) : "";
}

}  // namespace orvane::transcripts
