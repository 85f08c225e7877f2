// What a command is given beside its own arguments.
#pragma once

#include "base/process_env.h"
#include "cli/command_line.h"
#include "core/i18n.h"
#include "core/settings.h"

namespace orvane::cli {

struct Invocation {
  const ProcessEnv& env;
  const GlobalOptions& globals;
  Localizer localizer;
  Config config;  // of a command that needs none: the defaults
};

}  // namespace orvane::cli
