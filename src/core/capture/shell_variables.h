// The variables of shell scripts.
#pragma once

#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>

namespace orvane::capture {

bool is_name_character(char c);

// Those of loops, such as "f" in `for f in src/*.ts; do wc -l "$f"; done`. What they stand for can be told
// from the script, while all others may hold anything.
class LoopVariables {
 public:
  explicit LoopVariables(std::string_view script) : script_(script) {}

  // Learns from a command that begins a loop. All others may be given to it as well.
  void learn_from(std::span<const std::string> command);

  // All values that loops have given it so far, as braces write them: "{a.h,b.h}". unknown_text when
  // something else may give it a value.
  std::string value_of(std::string_view name) const;

 private:
  std::string_view script_;
  std::map<std::string, std::string, std::less<>> values_;  // ",a.h,b.h"
};

}  // namespace orvane::capture
