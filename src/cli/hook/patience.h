// How long a hook lets its agent wait for a server. A few seconds are bearable once; an agent that waits them
// out at each step, because the server hangs, is one whose user removes the hooks.
#pragma once

#include <chrono>
#include <filesystem>
#include <string_view>

namespace orvane::cli {

class Patience {
 public:
  Patience(const std::filesystem::path& data_dir, std::string_view server);

  // A fifth of it when the server has lately let somebody wait in vain.
  std::chrono::milliseconds of(std::chrono::milliseconds usual) const;

  // What came of a wait that began at `begin`.
  void learn(std::chrono::steady_clock::time_point begin, bool is_answered);

 private:
  std::filesystem::path note_;
  bool is_short_;
};

}  // namespace orvane::cli
