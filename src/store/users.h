// People who have an account on this server.
#pragma once

#include <optional>
#include <string_view>

#include "base/sqlite.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::users {

bool any_exist(db::Connection& db);
std::optional<Uuid> find(db::Connection& db, std::string_view username);
void touch_last_seen(db::Connection& db, const Uuid& user, Micros now);

}  // namespace orvane::users
