// People whom a proxy has signed in and who have no account here. What they may is theirs by an id that follows
// from their identity; whoever runs the server needs their names.
#pragma once

#include <optional>
#include <string_view>

#include "base/sqlite.h"

namespace orvane::visitors {

// `identity` is their ActorContext::identity_key.
void note(db::Connection& db, std::string_view identity);

// By the identity, or the name alone ("zed" for "user:zed"). Nobody who never came.
std::optional<Uuid> find(db::Connection& db, std::string_view name);
std::optional<std::string> identity_of(db::Connection& db, const Uuid& visitor);

// A condition for their rows: the others have an account by now, and what names them by the id is the account's.
constexpr std::string_view without_account = "NOT EXISTS (SELECT 1 FROM users WHERE 'user:' || username = visitors.identity)";

// A column: what they are called, by the id in another column.
std::string name_of(std::string_view id);

}  // namespace orvane::visitors
