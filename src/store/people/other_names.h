// People come to be known by another name: root by the settings, and whoever gets an account after a proxy has named them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"

namespace orvane {

// What belonged to the one ActorContext::identity_key is the other's from now on.
void rename_owner(db::Connection& db, std::string_view from, std::string_view to);
// The same for workstreams alone, also for those of nobody.
void give_workstreams(db::Connection& db, const std::optional<std::string_view>& from, std::string_view to);

// Directories take "Mia" for "mia", and proxies pass on what somebody typed.
bool is_same_name(std::string_view one, std::string_view other);
// The identities of visitors who are called so, in whatever letters. Who has an account is none: "Zoe" is not "zoe" where both
// have one.
std::vector<std::string> visitors_called(db::Connection& db, std::string_view name);

// What visitors of that name did, made and were let into is the account's.
void take_over_visitors(db::Connection& db, std::string_view username, const Uuid& account);

}  // namespace orvane
