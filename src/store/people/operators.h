#pragma once

#include "base/sqlite.h"
#include "core/settings/auth.h"

namespace orvane {

// Whether this server tells people apart: they have accounts, or a proxy names them. Until then
// whoever reaches it is its owner.
bool has_operators(db::Connection& db, const AuthSettings& settings);

}  // namespace orvane
