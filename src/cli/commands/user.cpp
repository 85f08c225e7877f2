#include "cli/commands/user.h"

#include "cli/commands/user_grants.h"

namespace orvane::cli {

Command user_command() {
  return Command::group("user",
                        {user_grant_command(), user_revoke_command(), user_grants_command()});
}

}  // namespace orvane::cli
