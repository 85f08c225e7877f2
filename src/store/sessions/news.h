// What is worth a model's time, and its price.
#pragma once

#include <string>
#include <string_view>

namespace orvane::sessions {

// A condition: whether these rows of `observations`, a table or a query, tell more than "hi",
// "/clear" or "thanks".
std::string tells_something(std::string_view observations);

}  // namespace orvane::sessions
