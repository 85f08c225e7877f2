// Commands that move or end much: they tell what they would do, and ask.
#pragma once

#include <string>
#include <string_view>

#include "cli/line/invocation.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {

struct Consent {
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
};

// To be called when the plan was shown. A person at a terminal is asked. Anybody else gets the command that would do it:
// as an error with the message `refusal`, or, where that is empty, as a hint after a preview.
bool may_go_on(const Consent& consent, const std::string& command, std::string_view refusal,
               const Invocation& invocation);

// How the options and the directory name a project that is to be changed.
struct NamedProject {
  std::string workspace;
  std::optional<std::string> name;  // one of these two
  std::optional<std::string> id;
  std::string shown;

  // "work/api"
  std::string label() const { return workspace + "/" + shown; }
  // " --project api", for a command that somebody may copy.
  std::string option(std::string_view by_name = "--project", std::string_view by_id = "--project-id") const;
};
NamedProject named_project(const Invocation& invocation, ServerClient& server,
                           const std::optional<std::string>& workspace, const std::optional<std::string>& name,
                           const std::optional<std::string>& id);

// " --workspace 'my work'"
std::string option_text(std::string_view flag, std::string_view value);
std::string option_text(std::string_view flag, const std::optional<std::string>& value);

}  // namespace orvane::cli
