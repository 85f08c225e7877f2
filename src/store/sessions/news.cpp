#include "store/sessions/news.h"

#include <fmt/format.h>

#include "store/sessions/observations.h"

namespace orvane::sessions {

std::string tells_something(std::string_view observations) {
  constexpr int fewest = 16;  // bytes; in Chinese that is a question
  return fmt::format(
      "(SELECT COALESCE(MAX(kind IN ('pre-tool-use', 'post-tool-use'))"
      " OR SUM(LENGTH(CAST(COALESCE(NULLIF(body, ''), title) AS BLOB))) >= {}, 0) FROM {} WHERE {})",
      fewest, observations, observations::is_activity);
}

}  // namespace orvane::sessions
