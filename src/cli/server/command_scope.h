// The project that a command is about.
#pragma once

#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "admin/profile.h"
#include "base/error.h"
#include "cli/checkout/event_project.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "store/sessions/project_of_work.h"

namespace orvane::cli {

struct CommandScope : ProjectNames {
  // How requests say which project: by its id where the directory says it, since others may answer to the
  // same name.
  std::string key;
  // The server has no such project yet. One that begins with this command does so in the directory, which
  // is empty where a marker names the project.
  bool is_new = false;
  std::string directory{};
  // Which sign led there, where the server was asked.
  std::optional<work::Reason> why{};
};

// What the options `--workspace` and `--project` say. For the rest, the server says to which project the
// directory belongs in which the command was called. Tells on standard error what a marker file has decided,
// so that nobody is surprised by where a command works. `directory` takes the place of that one.
CommandScope command_scope(const Invocation& invocation, ServerClient& server,
                           const std::optional<std::string>& workspace,
                           const std::optional<std::string>& project,
                           std::optional<std::filesystem::path> directory = {});

// The profile that holds in the projects of the workspace, or a user's own. Throws, with what to do,
// where there is none.
admin::ProfilePlace profile_place(const Invocation& invocation, ServerClient& server,
                                  const std::string& workspace,
                                  const std::optional<std::string>& user = {});

// The project of a page that a command names by its path: "profile/tools/pnpm.md" is a line of the
// profile, unless somebody names a project.
CommandScope page_scope(const Invocation& invocation, ServerClient& server,
                        const std::optional<std::string>& workspace,
                        const std::optional<std::string>& project, std::string_view path);

// Runs a request about the project, and says what to do when the server does not know it yet.
template <class Request>
auto about_project(const CommandScope& project, const Invocation& invocation, const Request& request) {
  const auto advice = [&] {
    return invocation.localizer.text(
        "cli-scope-unknown-project",
        {{"workspace", project.workspace}, {"project", project.project}});
  };
  if (project.is_new) throw std::runtime_error(advice());
  try {
    return request();
  } catch (const std::exception& error) {
    if (!is_unknown_project(error)) throw;
    std::throw_with_nested(Context(advice()));
  }
}

// For options that may be left out, but not be blank: a script whose variable is empty must not
// work somewhere else than it means to.
void refuse_blank(const std::optional<std::string>& value, std::string_view option);

// The workspace of a project that only its name tells: the usual one unless said otherwise. In a checkout whose marker
// speaks of another workspace the name alone means another project to most commands: there somebody has to say it.
std::string workspace_of_named(const Invocation& invocation, const std::optional<std::string>& workspace);

}  // namespace orvane::cli
