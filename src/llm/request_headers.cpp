/*
 * Reads the user's header entries one after the other, checks each and sets it. The first bad one
 * throws, with those before it already set.
 */
#include "llm/request_headers.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

// In lower case, as the name is lowered before it is compared.
constexpr std::string_view own_headers[] = {
    "host",           "authorization",     "content-type",   "content-length", "x-api-key",
    "x-goog-api-key", "anthropic-version", "anthropic-beta", "openai-beta"};

}  // namespace

void add_headers(http::Headers& headers, std::string_view label,
                 const std::vector<std::string>& entries) {
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const std::string_view entry = text::trim(entries[i]);
    // A blank entry still counts: in ["", "X-Team"] the second is the one blamed.
    if (entry.empty()) continue;
    const auto refuse = [&](std::string_view why) {
      throw LlmError(LlmError::Kind::not_configured,
                     fmt::format("{} entry {}{}", label, i + 1, why));
    };
    // The first of either sign splits, so the value may contain more of them.
    const std::size_t end = entry.find_first_of(":=");
    if (end == entry.npos) refuse(" is neither `Name: Value` nor `Name=Value`");
    const std::string_view given_name = text::trim(entry.substr(0, end));
    const std::string name = text::ascii_lower(given_name);
    const std::string_view value = text::trim(entry.substr(end + 1));
    if (!http::is_header_name(name))
      refuse(fmt::format(": {} is not a valid HTTP header name", text::quoted(given_name)));
    if (std::ranges::count(own_headers, name))
      refuse(fmt::format(": {} is set by orvane itself and cannot be overridden", name));
    // Names the header but not its value, which may be a secret.
    if (!http::is_header_value(value))
      refuse(fmt::format(": the value for {} is not a valid HTTP header value", name));
    // A later entry of the same name wins.
    headers.set(name, value);
  }
}

}  // namespace orvane::llm
