// Antigravity reports neither the user's prompts nor its own answers. They are read from the
// transcript of the conversation, which has one JSON object on each line.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane {

struct AntigravityStep {
  enum class Kind {
    user_input,  // ends the agent's turn; without text when it is not the user's own words
    answer,
  };
  Kind kind;
  std::optional<std::uint64_t> index;
  std::string text;
  std::string created_at;  // as RFC 3339, or empty
};

// Nothing for steps of other kinds.
std::optional<AntigravityStep> antigravity_step_in(const json::Value& record);
inline std::optional<AntigravityStep> read_antigravity_step(std::string_view line) {
  return antigravity_step_in(json::parse_or_null(line));
}

// The number may be written as a text.
std::optional<std::uint64_t> antigravity_step_index(const json::Value& value,
                                                    std::string_view name);

}  // namespace orvane
