// `orvane run --jail`: the whole command runs once more inside boxkeep, a sandbox of its own maker. What an agent may
// reach from there is a list of toggles, "ssh,no-aws"; an empty one means what this machine and the checkout need.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/run/harnesses.h"

namespace orvane::cli {

struct Jail {
  std::string toggles{};
  std::vector<std::filesystem::path> folders{};           // that the agent may read there, too
  std::vector<std::filesystem::path> writable_folders{};  // and write
};

// There the options for it mean nothing.
bool is_jailed(const ProcessEnv& env);
bool has_jail(const ProcessEnv& env);

// Runs this program in the sandbox with the words that it was given, and returns its status. Throws, and starts nothing,
// where that can't be done as it was asked for.
int run_in_jail(const Jail& jail, const Harness* harness, const std::filesystem::path& directory,
                const Invocation& invocation);

}  // namespace orvane::cli
