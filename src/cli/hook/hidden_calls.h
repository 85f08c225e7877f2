// Tool calls of a session that were kept from the memory, or from which only their kind was kept. A program that
// one of them has started may go on: the agent is then told later what it puts out, or reads it from a file.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "core/capture/tool_reach.h"

namespace orvane::cli {

class HiddenCalls {
 public:
  HiddenCalls(const std::filesystem::path& data_dir, std::string_view session);

  void add(const std::string& call);

  // Whether the call may show what an earlier one has started.
  bool may_show_in(const capture::ToolReach& reach) const;
  // Whether the prompt is no user's, but news of such a call.
  bool are_told_in(std::string_view prompt) const;

 private:
  std::filesystem::path note_;
  std::vector<std::string> calls_;
};

}  // namespace orvane::cli
