// How much a language model may think about an answer, for the tools that ask one on request.
#pragma once

#include <chrono>

#include "base/record.h"

namespace orvane::mcp {

enum class ReasoningTier { minimal, low, medium, high, max };
const record::Names& names_of(ReasoningTier);

// For the model: many clients give up after a minute, and would lose what was found, too.
constexpr std::chrono::seconds longest_call{50};

}  // namespace orvane::mcp
