// What a language model has already said while a long session is read in parts: work that is paid
// for outlives a failure and a restart.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "base/sqlite.h"
#include "base/time.h"
#include "store/sessions/observations.h"

namespace orvane::consolidation_checkpoints {

// By their keys.
std::map<std::string, std::string> all(db::Connection& db, const observations::Part& session);
void keep(db::Connection& db, const observations::Part& session, std::string_view key,
          std::string_view answer, Micros now);
// When the page is written.
void clear(db::Connection& db, const observations::Part& session);

}  // namespace orvane::consolidation_checkpoints
