// Pages that were found by a search and then read: when a similar search comes, they may rank
// higher.
#pragma once

#include <optional>
#include <string_view>

#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane::query_signals {

// A session counts once in a row. Nothing happens if the page has a later version by now.
void record(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query,
            const Uuid& session);

// Somebody says that the page was no help.
void forget(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query);

// How well earlier searches that led to the page fit this one: from 0 to 1.
double strength(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query);

}  // namespace orvane::query_signals
