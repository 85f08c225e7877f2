// People who have an account on this server.
#pragma once

#include "base/sqlite.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::users {

bool any_exist(db::Connection& db);
void touch_last_seen(db::Connection& db, const Uuid& user, Micros now);

}  // namespace orvane::users
