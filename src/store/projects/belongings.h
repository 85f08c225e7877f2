// How every table of the database belongs to projects and sessions. Whatever moves, joins or ends those works from
// this one list: a table that somebody forgot would keep rows of a project that is gone, or lead into another's.
// A test compares it with the schema.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string_view>

#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane::belongings {

struct Table {
  std::string_view name;
  // The columns that name the project of a row, and its workspace. Empty where rows go with those to which they
  // refer, or belong to nobody.
  std::string_view project = "";
  std::string_view workspace = "";
  // A condition for the rows that go where session ?1 goes.
  std::string_view of_session = "";
  // What becomes of rows of ?2 that say the same as some of ?1, when the one project joins the other. Those that
  // then still stand in the way of the other's are dropped.
  std::string_view before_joining = "";
};
// A table that names two projects stands here twice.
std::span<const Table> tables();

// How many rows changed, by table.
using Counts = std::map<std::string_view, std::uint64_t>;

// The rows of the project follow it to another workspace; its own does not change here.
Counts move(db::Connection& db, const Scope& project, const Uuid& to_workspace);
// All that belongs to the one project belongs to the other from now on. Both pages of a path must not be the latest.
Counts join(db::Connection& db, const Scope& from, const Scope& into);
// The session, with all that it left in any project.
Counts move_session(db::Connection& db, const Uuid& session, const Scope& to);
// What a deleted session or project leaves behind, because no foreign key takes it along.
void forget_session(db::Connection& db, const Uuid& session);
void forget(db::Connection& db, const Scope& project);

}  // namespace orvane::belongings
