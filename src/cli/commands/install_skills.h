// `orvane install-skills`: teaches agents when to use the memory, in files that they load as
// needed.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command install_skills_command();

}  // namespace orvane::cli
