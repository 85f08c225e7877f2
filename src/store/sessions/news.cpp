#include "store/sessions/news.h"

#include <fmt/format.h>

#include "store/sessions/observations.h"

namespace orvane::sessions {

std::string tells_something(std::string_view observations) {
  constexpr int shortest_request = 10;   // bytes; in Chinese that is a question
  constexpr int longest_greeting = 400;  // of an agent: "Hello! What shall we do today?"
  return fmt::format(
      "(SELECT COALESCE(MAX(kind IN ('pre-tool-use', 'post-tool-use'))"
      " OR MAX(bytes * (kind = 'user-prompt')) >= {} OR MAX(bytes) > {}, 0) FROM"
      " (SELECT kind, LENGTH(CAST(COALESCE(NULLIF(body, ''), title) AS BLOB)) AS bytes"
      "  FROM {} WHERE {}))",
      shortest_request, longest_greeting, observations, observations::is_activity);
}

}  // namespace orvane::sessions
