// Starts an agent in a workstream, and keeps what was said there for the next one. For its user it is as if they had
// started the agent themselves: its screen, output and status are its own.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "cli/harness/harnesses.h"
#include "cli/line/invocation.h"

namespace orvane::cli {

struct Launch {
  const Harness* harness = nullptr;  // nothing: the one that worked here last
  std::string program{};  // as it is looked up, where it is not the agent's own
  Arguments arguments;
  std::filesystem::path directory;

  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<Uuid> project_id{};  // in place of its name
  std::optional<std::string> workstream;
  std::optional<std::string> new_workstream;
  bool makes_missing = false;  // a workstream of that name
  bool fresh = false;
  bool force_unlock = false;
  bool requires_server = false;
  bool trusts = false;   // the agent asks nobody before it does something
  bool connects = true;  // an agent that never was
};

struct Ran {
  const Harness* harness;
  int status;
  std::optional<std::string> workstream;  // nothing where the server was away
};

// Throws where the agent was not started.
Ran launch(const Launch& launch, const Invocation& invocation);

}  // namespace orvane::cli
