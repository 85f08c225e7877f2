#include "cli/commands/user.h"

#include "cli/commands/user_accounts.h"
#include "cli/commands/user_grants.h"

namespace orvane::cli {

Command user_command() {
  std::vector<Command> members = user_account_commands();
  for (const auto declare : {user_grant_command, user_revoke_command, user_grants_command})
    members.push_back(declare());
  return Command::group("user", std::move(members));
}

}  // namespace orvane::cli
