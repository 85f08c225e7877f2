// A server that looks protected must be protected: each of these throws where it would not be.
#pragma once

#include "base/sqlite.h"
#include "core/settings/auth.h"

namespace orvane {

// By the settings alone.
void check_auth_settings(const AuthSettings& auth);

// By the accounts in the database: the settings must hold the secrets that these were made with.
// The first start with a pepper binds the database to it, and the first with an initial password
// makes a root.
void check_auth_accounts(db::Connection& db, const AuthSettings& auth);

}  // namespace orvane
