// Kiro has two engines with the same name, and neither knows the other's sessions.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "cli/harness/harnesses.h"

namespace orvane::cli {

struct KiroSession {
  std::string_view option{};  // by which Kiro finds it; empty where it does so by itself
  bool is_at_home = false;    // though KIRO_HOME names another folder
};
// Where the session is, of the engine that the arguments choose or else of the one that has it. Nothing where it is gone.
// Throws where both have one of this name.
std::optional<KiroSession> find_kiro_session(const std::string& id, const Arguments& arguments, const Invocation& invocation);

}  // namespace orvane::cli
