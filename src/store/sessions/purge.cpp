/*
 * Counts what a session left behind, in its own project and in others, then has its page,
 * workstreams and belongings removed and a tombstone and an audit entry written. The counts come
 * first, because they are read from the tables as they stand. Apart from that, a session's time
 * span and observations can be gathered into PurgedEvents and carried as JSON text: events_of
 * reads them from the rows, so it has to run while those are still there, and to_text and
 * events_in are each other's inverse.
 */
#include "store/sessions/purge.h"

#include "base/json.h"
#include "core/page_path.h"
#include "store/pages/pages.h"
#include "store/people/audit_log.h"
#include "store/projects/belongings.h"
#include "store/projects/tombstones.h"
#include "store/sessions/sessions.h"
#include "store/sessions/workstreams.h"

namespace orvane::sessions {

PurgedEvents events_of(db::Connection& db, const Uuid& session) {
  PurgedEvents events;
  // A session with no row leaves begin and end at 0, but its observations are still listed. With a
  // start at 5,700,000 and an end at 9,200,000 the span becomes 5,000,000 to 10,200,000, so times
  // cut to whole seconds still fall inside.
  if (const auto known = find(db, session)) {
    // Whoever knows it from its page alone has whole seconds.
    events.begin = known->started_at - known->started_at % micros_per_second;
    events.end = known->ended_at.value_or(now_micros()) + micros_per_second;
  }
  for (const db::Row& row :
       db.query("SELECT created_at, kind, title FROM observations WHERE session_id = ?1", session))
    events.known.push_back({row.get<Micros>(0), row.get<std::string>(1), row.get<std::string>(2)});
  return events;
}

std::string to_text(const PurgedEvents& events) {
  json::Array list;
  // The order of the three parts is the format: events_in reads them back by position.
  for (const auto& [at, kind, title] : events.known) list.push_back(json::Array{at, kind, title});
  return json::write({{"begin", events.begin}, {"end", events.end}, {"known", std::move(list)}});
}

PurgedEvents events_in(std::string_view text) {
  const json::Value value = json::parse(text);
  PurgedEvents events;
  // A bare array holds the events alone, so begin and end stay 0 for it; an object carries all
  // three.
  const json::Value* list = &value;  // as it was noted before an upgrade
  if (value.is_object()) {
    events.begin = value.at("begin").to_number<Micros>();
    events.end = value.at("end").to_number<Micros>();
    list = &value.at("known");
  }
  for (const json::Value& event : list->get_array()) {
    const json::Array& parts = event.get_array();
    events.known.push_back({parts.at(0).to_number<Micros>(), std::string(parts.at(1).get_string()),
                      std::string(parts.at(2).get_string())});
  }
  return events;
}

Purge purge(db::Connection& db, const Uuid& session, const Scope& project,
            const std::optional<Uuid>& by, Micros now) {
  Purge purge;
  purge.collateral_observations_deleted = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM observations WHERE session_id = ?1 AND project_id <> ?2", session,
      project.project);
  purge.collateral_handoffs_denulled = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM handoffs WHERE project_id <> ?2 AND (from_session_id = ?1 OR accepted_by_session = ?1)",
      session, project.project);

  const std::string path = page_path::of_session(session);
  purge.pages_deleted = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
      project.workspace, project.project, path);
  // The path is reported only if a page was really removed, so callers get no path without one.
  if (pages::remove(db, project, path, by)) purge.removed_paths.push_back(path);

  // Binds the session as ?1 and the project as ?2, so each statement passed in must number them
  // that way.
  const auto count_here = [&](const char* statement) {
    return db.value<std::uint64_t>(statement, session, project.project);
  };
  purge.auto_improve_runs_deleted =
      count_here("SELECT COUNT(*) FROM auto_improve_runs WHERE session_id = ?1 AND project_id = ?2");
  purge.handoffs_deleted =
      count_here("SELECT COUNT(*) FROM handoffs WHERE from_session_id = ?1 AND project_id = ?2");
  purge.observations_deleted =
      count_here("SELECT COUNT(*) FROM observations WHERE session_id = ?1 AND project_id = ?2");
  // From here on rows may go, so any new count belongs above this line.
  workstreams::forget(db, session);
  belongings::forget_session(db, session);

  tombstones::add_session(db, session, now);
  audit::record(db,
                {.op = "purge_session",
                 .workspace = project.workspace,
                 .project = project.project,
                 .author = by},
                now);
  return purge;
}

}  // namespace orvane::sessions
