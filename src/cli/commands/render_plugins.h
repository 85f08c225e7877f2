// `orvane render-plugins`: the marketplace plugins for Claude Code and Codex, with their catalogs.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command render_plugins_command();

}  // namespace orvane::cli
