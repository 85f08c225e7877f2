// Colours for texts on a terminal that may have them.
#pragma once

#include <string>
#include <string_view>

namespace orvane {

class Paint {
 public:
  explicit Paint(bool has_colours) : has_colours_(has_colours) {}

  // `style` is what a terminal knows it by: "31" is red.
  std::string operator()(std::string_view style, std::string_view text) const {
    if (!has_colours_ || text.empty()) return std::string(text);
    return "\x1b[" + std::string(style) + "m" + std::string(text) + "\x1b[0m";
  }

  static constexpr std::string_view bold = "1", quiet = "90", red = "31", green = "32", yellow = "33", cyan = "36";

 private:
  const bool has_colours_;
};

}  // namespace orvane
