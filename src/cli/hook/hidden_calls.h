// Tool calls of a session that were kept from the memory, or from which only their kind was kept. A program that
// one of them has started may go on: the agent is then told later what it puts out, or reads it from a file.
//
// A session has a file with one call in each line, to which any number of hooks add at once. It stays: the session
// may be resumed after years, and the transcript that its agent keeps is far longer.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "core/capture/tool_reach.h"

namespace orvane::cli {

class HiddenCalls {
 public:
  HiddenCalls(const std::filesystem::path& data_dir, std::string_view session);

  // Throws when it can't be noted.
  void add(std::string_view call) const;

  // Whether there are any.
  explicit operator bool() const { return hides_; }
  // Whether the call may show what an earlier one has started, or read.
  bool may_show_in(const capture::ToolReach& reach) const;
  // Whether the prompt is no user's, but news of such a call.
  bool are_told_in(std::string_view prompt) const;

 private:
  std::filesystem::path note_;
  std::string calls_;  // the file
  bool hides_ = false;
  bool is_known_ = true;  // else some calls were hidden, and nobody can tell which
};

}  // namespace orvane::cli
