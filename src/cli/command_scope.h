// The project that a command is about.
#pragma once

#include <optional>
#include <string>

#include "cli/checkout.h"
#include "cli/invocation.h"

namespace orvane::cli {

// What the options `--workspace` and `--project` say, and for the rest what the directory says in
// which the command was called. Tells on standard error what a marker file has decided, so that
// nobody is surprised by where a command works.
ProjectNames command_scope(const Invocation& invocation,
                           const std::optional<std::string>& workspace,
                           const std::optional<std::string>& project);

}  // namespace orvane::cli
