/*
 * Moves, merges, renumbers and purges projects, and says beforehand what stands in the way or
 * would be lost. Table rows are carried over or deleted by `belongings`, while the functions here
 * add what surrounds that: the projects row, the note of the successor, links and the audit log.
 * That note is what later lets a purge find all former places. Each change takes several
 * statements that agree only together, so a caller needs one transaction that is rolled back on
 * any exception.
 */
#include "store/care/project_changes.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>
#include <set>

#include "store/care/gone.h"
#include "store/errors.h"
#include "store/pages/links.h"
#include "store/people/audit_log.h"
#include "store/people/visitors.h"
#include "store/projects/settings.h"
#include "store/projects/successor.h"
#include "store/sessions/managed_runs.h"

namespace orvane::project_changes {
namespace {

std::string label(const projects::Project& project) {
  return fmt::format("{}/{}", project.workspace_name, project.name);
}

// Called after the change. The former name therefore comes from the caller's copy, and the new one
// is read from the database.
void record(db::Connection& db, std::string_view op, const projects::Project& former, const Scope& now,
            const std::optional<Uuid>& author) {
  const auto heir = projects::get(db, now.project);
  audit::record(db,
                {.op = op,
                 .workspace = now.workspace,
                 .project = now.project,
                 .author = author,
                 .detail = json::write({{"from", label(former)}, {"to", heir ? label(*heir) : ""}})},
                now_micros());
}

// Throws if any run in the project is live at `now`. Two runs of one agent in the same workstream
// count as 2 but are named once, because the names are a set.
void refuse_live_runs(db::Connection& db, const Uuid& project, Micros now) {
  std::set<std::string> streams;
  std::size_t count = 0;
  // Formatted once for the whole process. The 2 is the number of the parameter to which `now` is
  // bound below.
  static const std::string live =
      fmt::format("SELECT w.name, r.agent_kind FROM managed_runs r JOIN workstreams w ON w.id = r.workstream_id"
                  " WHERE w.project_id = ?1 AND {}",
                  managed_runs::is_live("r", 2));
  for (const db::Row& row : db.query(live, project, now)) {
    streams.insert(fmt::format("'{}' ({})", row.get<std::string_view>(0), row.get<std::string_view>(1)));
    ++count;
  }
  if (count > 0)
    throw StoreError(StoreError::Kind::managed_run_active, fmt::to_string(count),
                     fmt::format("{}", fmt::join(streams, ", ")));
}

}  // namespace

// Gives a text for people, or nothing if the two may be merged. join doesn't ask this itself, so
// it has to be asked before.
std::optional<std::string> obstacle(db::Connection& db, const projects::Project& from,
                                    const projects::Project& into) {
  if (!access::may_join(from.access_mode, into.access_mode))
    return fmt::format("{} is restricted and {} is open: everybody would read what was closed. Restrict {} first",
                       label(from), label(into), label(into));
  const auto learns_from = [&](const projects::Project& project) {
    return project_settings::profile_participation(db, project.scope.project).contributes;
  };
  if (!learns_from(from) && learns_from(into))
    return fmt::format("{} is kept out of the profile and {} is not: the profile would learn from it. Keep {} out first",
                       label(from), label(into), label(into));
  return std::nullopt;
}

// Asks access::denial for each person, so grants on project and workspace count as they do in real
// use. Disabled users and visitors who belong to an account or are the root owner aren't listed as
// such. Called before and after a change, it yields the two sets for Readers::compare.
std::set<std::string> readers(db::Connection& db, const Uuid& project) {
  std::vector<std::pair<Viewer, std::string>> people;
  for (const db::Row& row : db.query("SELECT id, username FROM users WHERE disabled_at IS NULL"))
    people.emplace_back(Viewer{.user = row.get<Uuid>(0)}, row.get<std::string>(1));
  static const std::string visitors =
      fmt::format("SELECT id, identity FROM visitors WHERE identity NOT IN (SELECT owner FROM root_owner) AND {}",
                  visitors::without_account);
  for (const db::Row& row : db.query(visitors))
    people.emplace_back(Viewer{.visitor = row.get<Uuid>(0)}, row.get<std::string>(1));
  std::set<std::string> readers;
  for (auto& [who, name] : people)
    if (!access::denial(db, who, project, Access::read)) readers.insert(std::move(name));
  return readers;
}

// Both sets are sorted, as set_difference requires. From {ana, ben} to {ben, cy}, cy is gained and
// ana lost. Results are added to what is already there, so several projects can be summed.
void Readers::compare(const std::set<std::string>& before, const std::set<std::string>& now) {
  std::ranges::set_difference(now, before, std::inserter(gained, gained.end()));
  std::ranges::set_difference(before, now, std::inserter(lost, lost.end()));
}

// The project keeps its id and changes its workspace. `project` must still hold the old scope,
// from which the former place and the audit entry are taken.
belongings::Counts move(db::Connection& db, const projects::Project& project, const Uuid& to_workspace,
                        const std::optional<Uuid>& author) {
  belongings::Counts counts = belongings::move(db, project.scope, to_workspace);
  try {
    db.run("UPDATE projects SET workspace_id = ?2 WHERE id = ?1", project.scope.project, to_workspace);
  } catch (const db::Error& error) {
    // A broken constraint here is reported as a name that the target workspace already has; other
    // errors pass through unchanged. The belongings have moved by then, so the caller has to roll
    // back.
    if (!error.is_constraint()) throw;
    throw StoreError(StoreError::Kind::project_name_taken, project.name);
  }
  projects::note_successor(db, project, project.scope.project);
  links::reresolve(db, project.scope.project);
  record(db, "move_project", project, {to_workspace, project.scope.project}, author);
  return counts;
}

// Empties `from` into `into` and deletes it. Live runs are refused first, since their workstream
// would change projects beneath them.
belongings::Counts join(db::Connection& db, const projects::Project& from, const projects::Project& into,
                        const std::optional<Uuid>& author) {
  refuse_live_runs(db, from.scope.project, now_micros());
  // Whoever made a closed project has no grant on it, and would be locked out.
  if (from.access_mode == AccessMode::restricted)
    db.run("INSERT OR IGNORE INTO project_grants (workspace_id, project_id, user_id, level, granted_at)"
           " SELECT ?2, ?3, COALESCE(created_by, created_by_person), 'write', ?4 FROM projects"
           " WHERE id = ?1 AND COALESCE(created_by, created_by_person) IS NOT NULL",
           from.scope.project, into.scope.workspace, into.scope.project, now_micros());
  // Before the row of `from` is deleted, so that nothing still hangs on it.
  belongings::Counts counts = belongings::join(db, from.scope, into.scope);
  projects::note_successor(db, from, into.scope.project);
  db.run("DELETE FROM projects WHERE id = ?1", from.scope.project);
  links::reresolve(db, into.scope.project);
  record(db, "merge_project", from, into.scope, author);
  return counts;
}

// Rows name their project and workspace in many tables, which follow one after the other.
constexpr std::string_view until_all_agree = "PRAGMA defer_foreign_keys = ON";

// Gives a project another id within its workspace. The row changes first and the rows that name it
// follow, so for a while they point to an id that no longer exists.
void take_id(db::Connection& db, const projects::Project& project, const Uuid& id) {
  // SQLite then checks foreign keys at the commit and not after each statement. The setting ends
  // with the transaction, so it has to be made anew in each.
  db.run(until_all_agree);
  db.run("UPDATE projects SET id = ?2 WHERE id = ?1", project.scope.project, id);
  belongings::join(db, project.scope, {project.scope.workspace, id});
  projects::note_successor(db, project, id);
  links::reresolve(db, id);
}

void take_workspace_id(db::Connection& db, const Uuid& workspace, const Uuid& id) {
  // Read before anything changes, because the loop below needs the scopes with the old workspace
  // id.
  const std::vector<projects::Project> projects = projects::all(db);
  db.run(until_all_agree);
  db.run("UPDATE workspaces SET id = ?2 WHERE id = ?1", workspace, id);
  db.run("UPDATE workspace_grants SET workspace_id = ?2 WHERE workspace_id = ?1", workspace, id);
  db.run("UPDATE projects SET workspace_id = ?2 WHERE workspace_id = ?1", workspace, id);
  for (const projects::Project& project : projects) {
    if (project.scope.workspace != workspace) continue;
    belongings::move(db, project.scope, id);
    projects::note_successor(db, project, project.scope.project);
  }
}

// Sums through pointers to members. A new counter has to be added to this list, or totals over
// several projects leave it out.
Purge& Purge::operator+=(const Purge& other) {
  for (const auto member :
       {&Purge::pages_deleted, &Purge::sessions_deleted, &Purge::observations_deleted, &Purge::handoffs_deleted,
        &Purge::embeddings_deleted, &Purge::collateral_observations_deleted, &Purge::collateral_handoffs_denulled,
        &Purge::workstreams_deleted, &Purge::managed_runs_deleted})
    this->*member += other.*member;
  workstream_ids.insert(workstream_ids.end(), other.workstream_ids.begin(), other.workstream_ids.end());
  return *this;
}

// Changes nothing; it tells what a purge would delete. Unless forced, it throws while runs are
// live, a check that purge itself doesn't make.
Purge count(db::Connection& db, const projects::Project& project, bool is_forced, Micros now) {
  const Uuid& id = project.scope.project;
  if (!is_forced) refuse_live_runs(db, id, now);
  // `what` is a table with its condition, in which ?1 is always the project's id.
  const auto count = [&](std::string_view what) {
    return db.value<std::uint64_t>(fmt::format("SELECT COUNT(*) FROM {}", what), id);
  };
  // Sessions can have rows in other projects as well. Those are counted apart as collateral, with
  // project_id <> ?1, so no row is in both numbers.
  constexpr std::string_view own_sessions = "(SELECT id FROM sessions WHERE project_id = ?1)";
  Purge purge{
      .pages_deleted = count("pages WHERE project_id = ?1"),
      .sessions_deleted = count("sessions WHERE project_id = ?1"),
      .observations_deleted = count("observations WHERE project_id = ?1"),
      .handoffs_deleted = count("handoffs WHERE project_id = ?1"),
      .embeddings_deleted = count("page_embeddings WHERE page_id IN (SELECT id FROM pages WHERE project_id = ?1)"),
      .collateral_observations_deleted =
          count(fmt::format("observations WHERE project_id <> ?1 AND session_id IN {}", own_sessions)),
      .collateral_handoffs_denulled = count(fmt::format(
          "handoffs WHERE project_id <> ?1 AND (from_session_id IN {0} OR accepted_by_session IN {0})", own_sessions)),
      .workstreams_deleted = count("workstreams WHERE project_id = ?1"),
      .managed_runs_deleted =
          count("managed_runs WHERE workstream_id IN (SELECT id FROM workstreams WHERE project_id = ?1)"),
  };
  for (const Uuid& stream : db.all<Uuid>("SELECT id FROM workstreams WHERE project_id = ?1", id))
    purge.workstream_ids.push_back(stream.text());
  return purge;
}

// The order matters: collect reads sessions, names and former places that the next statements
// delete, and gone::forget then handles what those don't reach, such as pages in other projects
// and the tombstones.
void purge(db::Connection& db, const projects::Project& project, const std::optional<Uuid>& author, Micros now) {
  const Uuid& id = project.scope.project;
  const gone::Gone gone = gone::collect(db, project);
  for (const Uuid& session : db.all<Uuid>("SELECT id FROM sessions WHERE project_id = ?1", id))
    belongings::forget_session(db, session);
  belongings::forget(db, project.scope);
  db.run("DELETE FROM projects WHERE id = ?1", id);
  gone::forget(db, gone, author, now);
  // Holds ids only. Unlike the entries for moves and merges, it doesn't repeat the project's name.
  audit::record(db, {.op = "purge_project", .workspace = project.scope.workspace, .project = id, .author = author},
                now);
}

}  // namespace orvane::project_changes
