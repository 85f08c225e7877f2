// `orvane auth login`, `status` and `logout`: the user's sign-ins at services, those of language
// models and the organisation's own.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command auth_login_command();
Command auth_status_command();
Command auth_logout_command();

}  // namespace orvane::cli
