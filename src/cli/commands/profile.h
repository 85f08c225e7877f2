#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "cli/line/command.h"

namespace orvane::cli {

// `orvane profile`: what the server has learned of how its user works, and what the user makes of
// that.
Command profile_command();

// `orvane profile apply`: the entries that fit a checkout become rules in its rules file.
struct ProfileApplyArgs {
  std::optional<std::filesystem::path> target;
  bool dry_run = false;
  bool remove = false;
  std::optional<std::string> user;
};
int apply_profile(const ProfileApplyArgs& args, Invocation& invocation);

}  // namespace orvane::cli
