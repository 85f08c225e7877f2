// `orvane auth`: the user's sign-ins at services, those of language models and the organisation's
// own.
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command auth_command();

}  // namespace orvane::cli
