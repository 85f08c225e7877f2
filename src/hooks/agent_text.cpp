/*
 * Puts a header on the server's texts and lets a text through only with that header or with
 * `is_known`, and only if it is short enough and plain text.
 */
#include "hooks/agent_text.h"

#include "base/text.h"

namespace orvane::hooks {
namespace {

constexpr std::string_view mark = "x-orvane-context";
constexpr std::size_t longest = 65'536;  // three times the longest that can be asked for

}  // namespace

void mark_as_ours(http::Headers& headers) { headers.set(mark, "1"); }

bool is_for_agents(const http::Headers& headers, std::string_view text, bool is_known) {
  // What follows a `;`, such as a charset, doesn't count.
  const std::string_view type = headers.find("Content-Type").value_or("");
  return (is_known || headers.contains(mark)) && text.size() <= longest &&
         text::equal_ignoring_ascii_case(text::trim(type.substr(0, type.find(';'))), "text/plain");
}

}  // namespace orvane::hooks
