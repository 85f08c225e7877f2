// Antigravity reports neither the user's prompts nor its own answers. They are read from the
// transcript of the conversation, which has one JSON object on each line.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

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
  bool is_cut = false;     // the whole text is in the fuller transcript beside this one
};

// Nothing for steps of other kinds.
std::optional<AntigravityStep> read_antigravity_step(std::string_view line);

// Some tools leave what they put out in a file of the conversation's directory.
bool has_antigravity_output(std::string_view tool);
std::filesystem::path antigravity_output_path(const std::filesystem::path& conversation,
                                              std::uint64_t step);

}  // namespace orvane
