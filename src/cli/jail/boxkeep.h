// boxkeep, a program of another maker, shuts an agent in and leaves open to it what its user allows. Its help says what the
// installed one can do.
#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "core/agent_kind.h"

namespace orvane::cli::jail {

// Nothing where it could not shut anybody in: it needs bwrap for that.
std::optional<std::filesystem::path> find_boxkeep(const ProcessEnv& env);

class Boxkeep {
 public:
  // Asks it what it can do for the agent. Throws std::system_error where it can't be started.
  Boxkeep(std::filesystem::path program, std::optional<AgentKind> agent);

  const std::filesystem::path& program() const { return program_; }
  // An option, without its dashes.
  bool knows(std::string_view option) const { return options_.contains("--" + std::string(option)); }
  bool can_mount_folders() const { return knows("map") && knows("rw-map"); }

  // Its own name for the agent. Then it remembers itself what its user allows that one, and asks them. Otherwise empty.
  const std::string& profile() const { return profile_; }
  const std::string& version() const { return version_; }  // known with a profile

  // Why it would not start the command, `options` being ours for it.
  struct Blocker {
    std::string code;
    std::string message;

    static const record::Table& table();
  };
  std::vector<Blocker> blockers(const std::vector<std::string>& options, const std::vector<std::string>& command,
                                const std::vector<std::string>& variables) const;

 private:
  std::filesystem::path program_;
  std::set<std::string> options_;
  std::string profile_;
  std::string version_;
};

// The port of a server on this machine, which can be passed through to the agent. Empty for any other server.
std::string local_port(std::string_view server);

}  // namespace orvane::cli::jail
