// Before an agent starts: may it do what it likes, and does its user rather have it in the sandbox?
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cli/harness/environment.h"
#include "cli/jail/folders.h"
#include "cli/run/launch.h"

namespace orvane::cli {

struct JailWish {
  std::optional<std::string> toggles{};  // what it leaves open; nothing where nobody has asked for it
  bool is_refused = false;
  std::vector<jail::ExtraFolder> folders{};
  bool offers_next = false;  // when the agent has ended

  EnvironmentChoice environment{};       // as it was typed
  std::vector<std::string> variables{};  // the names of those that have come of it
};

// Asks before an agent starts that asks for nothing, and offers the sandbox. Returns the status of what has run in there; nothing
// where the agent shall start without it, or is in there already. Throws where it shall not start.
std::optional<int> run_confined(const Launch& launch, const JailWish& wish, const Invocation& invocation);

}  // namespace orvane::cli
