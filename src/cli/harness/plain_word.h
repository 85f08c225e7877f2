// A word for an agent's command line that no agent takes for an option. Which sessions there are is told by files, hooks and
// servers: whoever can write there would otherwise choose how the agent is started.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"

namespace orvane::cli {

class PlainWord {
 public:
  // Nothing for any other text.
  static std::optional<PlainWord> of(std::string_view text) {
    std::string_view rest = text;
    if (text.empty() || text::has_control(text) || !text::is_letter_or_digit(text::next_code_point(rest))) return std::nullopt;
    return PlainWord(std::string(text));
  }

  const std::string& text() const { return text_; }
  bool operator==(const PlainWord&) const = default;

 private:
  explicit PlainWord(std::string text) : text_(std::move(text)) {}

  std::string text_;
};

}  // namespace orvane::cli
