// Tokens that an agent's calls of models took, as its hooks add them to the payload.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "core/sanitize.h"
#include "store/sessions/usage.h"

namespace orvane::hooks {

struct TokenReport {
  std::vector<usage::Call> calls{};
  std::optional<usage::Tokens> total{};  // of agents that don't tell of single calls
  std::optional<std::string> model{};    // of the total
};

// What doesn't fit is left out. Ids and names come from outside: none is kept that is longer than
// such things are, or that holds a secret.
TokenReport token_report(const json::Value& payload, const Sanitizer& sanitizer);

}  // namespace orvane::hooks
