// The project that a command is about.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"
#include "cli/checkout.h"
#include "cli/invocation.h"
#include "cli/server_client.h"

namespace orvane::cli {

// What the options `--workspace` and `--project` say, and for the rest what the directory says in
// which the command was called. Tells on standard error what a marker file has decided, so that
// nobody is surprised by where a command works.
ProjectNames command_scope(const Invocation& invocation,
                           const std::optional<std::string>& workspace,
                           const std::optional<std::string>& project);

// Runs a request about the project, and says what to do when the server does not know it yet.
template <class Request>
auto about_project(const ProjectNames& project, const Invocation& invocation, const Request& request) {
  try {
    return request();
  } catch (const std::exception& error) {
    if (!is_unknown_project(error)) throw;
    std::throw_with_nested(Context(invocation.localizer.text(
        "cli-scope-unknown-project",
        {{"workspace", project.workspace}, {"project", project.project}})));
  }
}

// For options that may be left out, but not be blank: a script whose variable is empty must not
// work somewhere else than it means to.
void refuse_blank(const std::optional<std::string>& value, std::string_view option);

}  // namespace orvane::cli
