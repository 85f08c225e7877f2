/*
 * Decides whether a reported event gets into its session, and stores it if so. admit first checks
 * owner and agent, begins a session that is not there, and turns away ends that do not count. Then
 * it claims the key and looks for the same event under another one. What passes is inserted, and
 * reopening, moving and naming follow. `known` stays as the session was before the event, and the
 * later steps decide by it.
 */
#include "store/sessions/events.h"

#include "core/directory_path.h"
#include "store/sessions/ingest_keys.h"

namespace orvane::sessions {
namespace {

// Two missing directories are not the same: without both there is nothing to compare.
bool is_same_directory(const std::optional<std::string>& a, const std::optional<std::string>& b) {
  return a && b && directory_key(*a) == directory_key(*b);
}

void move(db::Connection& db, const Session& to) {
  db.run("UPDATE sessions SET workspace_id = ?1, project_id = ?2, cwd = ?3 WHERE id = ?4",
         to.scope.workspace, to.scope.project, to.directory, to.id);
}

// An equal or older time changes nothing. Nor does a name from an event in another project than
// the one the session is in now.
void rename(db::Connection& db, const Session& session, const DisplayName& name) {
  db.run(
      "UPDATE sessions SET display_name = ?1, display_name_updated_ns = ?2"
      " WHERE id = ?3 AND project_id = ?4"
      " AND (display_name_updated_ns IS NULL OR display_name_updated_ns < ?2)",
      name.name, name.updated_ns, session.id, session.scope.project);
}

// Whether the session has the event under another key: hooks have told it, or its transcript. What stands there from
// before it began was copied.
bool is_known(db::Connection& db, const Session& session, const observations::NewObservation& observation, Micros now) {
  const auto& provenance = observation.provenance;
  const bool is_from_transcript = provenance && provenance->extension == observations::from_transcript;
  if (observation.kind == HookEvent::session_start) return is_from_transcript;  // it has begun, whenever that was
  // An event without a time of its own counts as happening now.
  const bool is_older = observation.created_at.value_or(now) < session.started_at;
  return observations::is_told(db, observation, now) ||
         (is_from_transcript && is_older && observations::is_told_elsewhere(db, observation, now));
}

}  // namespace

Admitted admit(db::Connection& db, Event event, Micros now) {
  const Session& reported = event.session;
  const bool is_end = event.observation.kind == HookEvent::session_end;

  const std::optional<Session> known = find(db, reported.id);
  if (!known && is_end) return {Admission::unknown_end, reported.scope};
  // For a session that is there, its stored owner decides, not the one that the event reports.
  if (!is_visible(known ? known->owner : reported.owner, event.visibility))
    throw StoreError(StoreError::Kind::session_collision);
  if (!known) {
    begin(db, reported);
  } else {
    if (known->agent != reported.agent) throw OtherAgent(known->agent);
    if (is_end) {
      if (known->scope != reported.scope &&
          !is_same_directory(known->directory, reported.directory))
        return {Admission::foreign_end, known->scope};
      if (has_rested(db, known->id)) return {Admission::repeated_end, known->scope};
      // `scope` is read after this, so the end is stored, and its key claimed, in the session's
      // project.
      event.observation.scope = known->scope;
    }
    if (reported.is_automated && !known->is_automated)
      db.run("UPDATE sessions SET origin = 'automation' WHERE id = ?1", known->id);
  }

  const Scope scope = event.observation.scope;
  if (event.key) {
    using enum ingest_keys::Arrival;
    const auto arrival = ingest_keys::claim(db, *event.key, event.observation, reported.agent, now);
    if (arrival == again) return {Admission::replayed, scope};
    if (arrival == again_unfinished) return {Admission::resumed, scope};
    // The key is new, but the event may not be. Its key is completed at once, so that the next
    // delivery is answered by the key alone.
    if (known && !is_end && is_known(db, *known, event.observation, now)) {
      ingest_keys::complete(db, scope.project, *event.key, now);
      return {Admission::replayed, scope};
    }
  }
  observations::insert(db, event.observation, now);
  // It was ended too early: this happened before, and nobody has written it down.
  if (known && known->ended_at && !is_end &&
      event.observation.created_at.value_or(now) <= *known->ended_at)
    db.run("UPDATE sessions SET ended_at = NULL WHERE id = ?1", known->id);

  // The name belongs to the project, so it comes after the move.
  if (known && !known->ended_at && reported.directory &&
      is_same_directory(known->directory, event.moved_from))
    move(db, reported);
  if (event.name) rename(db, reported, *event.name);
  return {Admission::stored, scope};
}

}  // namespace orvane::sessions
