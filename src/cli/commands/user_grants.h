// `orvane user grant`, `revoke` and `grants`
#pragma once

#include "cli/line/command.h"
#include "cli/line/invocation.h"
#include "store/people/grants.h"

namespace orvane::cli {

Command user_grant_command();
Command user_revoke_command();
Command user_grants_command();

void print_grants(const grants::Grants& grants, bool as_json, const Invocation& invocation);

}  // namespace orvane::cli
