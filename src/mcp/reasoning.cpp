/*
 * Gives each reasoning tier its name and its description, in one table for all callers.
 */
#include "mcp/reasoning.h"

namespace orvane::mcp {

// The parameter has no name because its value is not used: its type alone picks this overload of
// names_of.
const record::Names& names_of(ReasoningTier) {
  using enum ReasoningTier;
  // Built at the first call and kept until the program ends, so the reference that is returned
  // stays valid.
  static const record::Names names(
      "ReasoningTier",
      {
          {minimal, "minimal", {}, "Current behavior: the path's base token budget, unchanged."},
          {low, "low", {}, "A modestly wider budget."},
          {medium, "medium", {}, "Twice the base budget."},
          {high, "high", {}, "Three times the base budget."},
          {max, "max", {}, "Four times the base budget."},
      },
      "Operator-facing reasoning-effort tier for the opt-in LLM synthesis paths\n"
      "(`memory_query(answer=true)` and `memory_explore`). A chat request carries no\n"
      "reasoning field of its own: the provider's `reasoning_effort` is fixed by the\n"
      "configuration, so each tier maps to a maximum number of output tokens.\n"
      "`minimal`, the default, leaves the base budget of each path unchanged, so\n"
      "omitting `reasoning` behaves exactly as before tiers existed. An unknown value\n"
      "is rejected when the arguments are decoded.");
  return names;
}

}  // namespace orvane::mcp
