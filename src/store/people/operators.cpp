/*
 * Looks at the settings first and asks the database only without a proxy token.
 */
#include "store/people/operators.h"

#include "store/people/users.h"

namespace orvane {

bool has_operators(db::Connection& db, const AuthSettings& settings) {
  return settings.actor_proxy_bearer_token || users::any_exist(db);
}

}  // namespace orvane
