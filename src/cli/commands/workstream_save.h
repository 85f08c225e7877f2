// `orvane workstream-save`: what an agent has said since, that works in a workstream without `orvane run`. Hooks start it
// behind their agent's back.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command workstream_save_command();

}  // namespace orvane::cli
