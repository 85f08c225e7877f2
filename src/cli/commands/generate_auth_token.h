// `orvane generate-auth-token`: a secret for whoever keeps the server's token in its environment.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command generate_auth_token_command();

}  // namespace orvane::cli
