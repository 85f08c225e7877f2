// Which entries of profiles the server wrote, so that those which people removed stay away.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::profile_ledger {

struct Written {
  std::string path;
  std::string topic;
  Micros at;  // for a page that is gone: when it was removed
};
std::vector<Written> written(db::Connection& db, const Scope& profile);
void note_written(db::Connection& db, const Scope& profile, const Written& entry);
// As if the server had never written it.
void forget_written(db::Connection& db, const Scope& profile, std::string_view path);
// Of any page: entries stay away from then on, whoever wrote them.
void note_removed(db::Connection& db, const Scope& scope, std::string_view path, Micros now);

}  // namespace orvane::profile_ledger
