// The projects that somebody may want to work on from here: checkouts on this machine.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "cli/workstreams/earlier_work.h"

namespace orvane::cli {

struct LocalProject {
  CheckoutProject project;
  std::filesystem::path path;
  bool is_known = false;  // an agent was started there by `orvane run`; others were found in the directory
  std::optional<std::uint64_t> page_count{};  // nothing where the server has no such project, or doesn't tell us
  std::optional<std::string> last_updated{};
  Micros last_used = 0;
};

// The latest first. Where the server is away, only what the directories say themselves. `scanned` is looked at,
// too, with the directories right below it.
std::vector<LocalProject> projects_here(ServerClient& server, const std::optional<std::string>& workspace,
                                        const std::optional<std::filesystem::path>& scanned, const Invocation& invocation);

// The message that says why no project of this name can be made there; nothing where it can.
std::string_view refusal_of_name(const std::filesystem::path& parent, const std::string& name);
// Makes the directory, with what tells agents of the memory, and says so. Nobody sees it half made.
std::filesystem::path create_project(const std::filesystem::path& parent, const std::string& name,
                                     const std::string& workspace, bool is_for_claude, const Invocation& invocation);

}  // namespace orvane::cli
