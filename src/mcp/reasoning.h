// How much a language model may think about an answer, for the tools that ask one on request.
#pragma once

#include "base/record.h"

namespace orvane::mcp {

enum class ReasoningTier { minimal, low, medium, high, max };
const record::Names& names_of(ReasoningTier);

}  // namespace orvane::mcp
