/*
 * Stores the events that agents report and reads them back, mostly limited to a Part, which is one
 * session in one project. insert does not look for duplicates: a caller that wants none must ask
 * is_told or is_told_elsewhere first. Kinds are written and compared by their stored_kind, so both
 * sides must go through it. take_back deletes nothing but gives rows another kind, and queries for
 * prompts and stops then pass them over. Readers share one list of columns and one function that
 * turns a row into an Observation.
 */
#include "store/sessions/observations.h"

#include <fmt/format.h>
#include <limits>

#include "core/observation_text.h"
#include "store/clock.h"
#include "store/words/fts_query.h"

namespace orvane::observations {
namespace {

// observation_from reads these by position, so a change of order here needs the same change there.
constexpr std::string_view columns =
    "id, kind, title, body, extension, source_event, trust_class, created_at, importance";

Observation observation_from(const db::Row& row) {
  Observation observation{.id = row.get<Uuid>(0),
                          .kind = record::parse<HookEvent>(row.get<std::string_view>(1)),
                          .title = row.get<std::string>(2),
                          .body = row.get<std::string>(3),
                          .trust = record::parse<TrustClass>(row.get<std::string_view>(6)),
                          .created_at = row.get<Micros>(7),
                          .importance = row.get<int>(8)};
  // insert writes extension and source_event together or not at all, so where the first is set the
  // second can be read as plain text.
  if (auto extension = row.get<std::optional<std::string>>(4))
    observation.provenance = {std::move(*extension), row.get<std::string>(5)};
  return observation;
}

// Without the plus SQLite walks through all that happened in the project.
constexpr std::string_view is_in_part =
    "session_id = ?1 AND +workspace_id = ?2 AND +project_id = ?3";

// Used by insert only where the caller gives no trust. Whatever is neither a prompt nor a tool's
// result counts as the model's words.
TrustClass usual_trust(HookEvent kind) {
  switch (kind) {
    case HookEvent::user_prompt: return TrustClass::operator_authored;
    case HookEvent::post_tool_use: return TrustClass::tool_result;
    default: return TrustClass::model_generated;
  }
}

}  // namespace

// subagent_start and subagent_stop both become 'other', and the difference cannot be read back
// from the kind.
std::string_view stored_kind(HookEvent kind) {
  const bool is_of_subagent = kind == HookEvent::subagent_start || kind == HookEvent::subagent_stop;
  return record::name(is_of_subagent ? HookEvent::other : kind);
}

// The row in observations_cjk_fts must have the rowid of the observation, as searches join them by
// it. It comes from last_row_id, so no other insert may come between the two statements.
Uuid insert(db::Connection& db, const NewObservation& observation, Micros now) {
  const Uuid id = Uuid::generate();
  const auto& provenance = observation.provenance;
  db.run(
      "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, extension,"
      " source_event, title, body, created_at, file_path, trust_class)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
      id, observation.session, observation.scope.workspace, observation.scope.project,
      stored_kind(observation.kind),
      provenance ? std::optional(provenance->extension) : std::nullopt,
      provenance ? std::optional(provenance->event) : std::nullopt, observation.title,
      observation.body, observation.created_at.value_or(now), observation.file_path,
      record::name(observation.trust.value_or(usual_trust(observation.kind))));
  // A row for every observation: one without would be looked at again at each start.
  db.run("INSERT INTO observations_cjk_fts (rowid, title, body) VALUES (?1, ?2, ?3)",
         db.last_row_id(), fts::cjk_index_text(observation.title),
         fts::cjk_index_text(observation.body));
  return id;
}

bool is_told(db::Connection& db, const NewObservation& observation, Micros now) {
  // Between a hook's clock and the record's. All ends of turns look alike.
  const Micros longest_difference = (observation.kind == HookEvent::stop ? 5 : 60) * micros_per_second;
  // Only tool events are matched by a call id. A prompt that happens to contain something like one
  // is still compared by its text.
  const bool is_tool = observation.kind == HookEvent::pre_tool_use || observation.kind == HookEvent::post_tool_use;
  const auto call = is_tool ? observation_text::call_id_in(observation.body) : std::string_view();
  // A stop at 100 s is compared with those from 95 to 105 s, any other kind with rows from 40 to
  // 160 s.
  const Micros at = observation.created_at.value_or(now);
  // The two sides of <> let only the other source through: for an event from a transcript, rows
  // that are not, and the reverse. IS makes a NULL extension a plain no. A stop needs nothing
  // more; a call id must be followed by a line break, so "c1" is not found in a body that ends in
  // "c12". Without a call id the bodies must be equal, and the titles too unless it is a prompt.
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM observations WHERE session_id = ?1 AND created_at BETWEEN ?2 AND ?3"
      " AND kind = ?4 AND (extension IS ?5) <> ?6"
      " AND (kind = 'stop' OR CASE WHEN ?7 = '' THEN (kind = 'user-prompt' OR title = ?8) AND body = ?9 ELSE instr(body || char(10), ?7 || char(10)) END))",
      observation.session, at - longest_difference, at + longest_difference, stored_kind(observation.kind),
      from_transcript, observation.provenance && observation.provenance->extension == from_transcript, call,
      observation.title, observation.body);
}

// Looks only at rows without an extension, in other sessions of the same actor_user; IS lets two
// sessions without a user count as the same person's. An equal body is enough, or the same call
// id. The test for an empty call id is needed: a lone line break would be found in every body,
// since one is appended.
bool is_told_elsewhere(db::Connection& db, const NewObservation& observation, Micros now) {
  constexpr Micros longest_difference = 5 * micros_per_second;  // between the record's clock and the hook's
  const auto call = observation_text::call_id_in(observation.body);
  const Micros at = observation.created_at.value_or(now);
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM observations WHERE workspace_id = ?1 AND project_id = ?2"
      " AND created_at BETWEEN ?3 AND ?4 AND kind = ?6 AND extension IS NULL"
      " AND (body = ?7 OR ?8 <> '' AND instr(body || char(10), ?8 || char(10)))"
      " AND session_id IN (SELECT other.id FROM sessions own JOIN sessions other ON other.actor_user IS own.actor_user"
      "  WHERE own.id = ?5 AND other.id <> own.id AND other.id = observations.session_id))",
      observation.scope.workspace, observation.scope.project, at - longest_difference, at + longest_difference,
      observation.session, stored_kind(observation.kind), observation.body, call);
}

// A prompt at exactly `since` does not count, nor does one that take_back has turned into 'other'.
bool is_asked_since(db::Connection& db, const Uuid& session, Micros since) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM observations WHERE session_id = ?1 AND created_at > ?2"
                        " AND kind = 'user-prompt')",
                        session, since);
}

// Looks for the prompt nearest to typed_at, at most 5 s away on either side, and changes it and
// the stops up to the next prompt. Tool events in between keep their kind. Rows taken back earlier
// are candidates too: if one of them is nearest, `prompt` is empty, the comparisons give NULL and
// nothing changes.
void take_back(db::Connection& db, const Uuid& session, Micros typed_at) {
  constexpr Micros longest_difference = 5 * micros_per_second;  // between the record's clock and the hook's
  // With prompts at 10 s and 20 s, a stop at 14 s and typed_at 11 s, the rows at 10 and 14 change.
  // A second call finds the one at 10 taken back already and leaves the prompt at 20 alone. The
  // title's prefix is what the GLOB knows them by.
  db.run(
      // The same is told again whenever somebody goes back. What was typed in its place may come a second later.
      "WITH nearest AS (SELECT created_at, kind FROM observations WHERE session_id = ?1"
      "   AND (kind = 'user-prompt' OR kind = 'other' AND title GLOB 'taken back: *')"
      "   AND created_at BETWEEN ?2 - ?3 AND ?2 + ?3 ORDER BY ABS(created_at - ?2) LIMIT 1),"
      " prompt AS (SELECT created_at FROM nearest WHERE kind = 'user-prompt'),"
      " next AS (SELECT MIN(created_at) AS at FROM observations WHERE session_id = ?1 AND kind = 'user-prompt'"
      "   AND created_at > (SELECT created_at FROM prompt))"
      " UPDATE observations SET kind = 'other', title = SUBSTR('taken back: ' || title, 1, 80),"
      "  trust_class = 'model_generated'"
      " WHERE session_id = ?1 AND kind IN ('user-prompt', 'stop') AND created_at >= (SELECT created_at FROM prompt)"
      "  AND created_at < COALESCE((SELECT at FROM next), ?4)",
      session, typed_at, longest_difference, std::numeric_limits<Micros>::max());
}

// --- Reading them back ---------------------------------------------------------------------------

void for_each(db::Connection& db, const Part& part,
              const std::function<void(const Observation&)>& visit,
              std::optional<std::int64_t> arrived) {
  // Here rowid stands for the order of arrival. If events of 30, 10 and 20 s arrived in that order
  // and `arrived` is 2, the first two are chosen and visited as 10, 30. COALESCE is there because
  // SQLite refuses NULL as a limit.
  static const std::string sql = fmt::format(
      "SELECT {1} FROM observations WHERE {0} AND (?4 IS NULL OR rowid IN"
      "   (SELECT rowid FROM observations WHERE {0} ORDER BY rowid LIMIT COALESCE(?4, 0)))"
      " ORDER BY {2}, rowid",
      is_in_part, columns, clock::order("created_at"));
  for (const db::Row& row :
       db.query(sql, part.session, part.scope.workspace, part.scope.project, arrived))
    visit(observation_from(row));
}

void for_each_turn_elsewhere(db::Connection& db, const Part& part,
                             const std::function<void(const Observation&)>& visit,
                             std::optional<std::int64_t> arrived) {
  // If this part has the rowids 3, 7 and 9 and `arrived` is 2, the bound is 7 and only rows
  // elsewhere below it are told. With 0 there is no bound to compare with, and nothing is told. A
  // restricted project hears from all others, an open one only from open ones.
  static const std::string sql = fmt::format(
      "SELECT {1} FROM observations WHERE session_id = ?1 AND project_id <> ?3"
      // What was said in a closed project is not told in an open one: see access::may_join.
      " AND EXISTS (SELECT 1 FROM projects here, projects there WHERE here.id = ?3"
      "  AND there.id = observations.project_id AND (there.access_mode = 'open' OR here.access_mode = 'restricted'))"
      " AND kind IN ('user-prompt', 'stop') AND (?4 IS NULL OR rowid <"
      "   (SELECT MAX(rowid) FROM (SELECT rowid FROM observations WHERE {0} ORDER BY rowid"
      "     LIMIT COALESCE(?4, 0))))"
      " ORDER BY created_at, rowid",
      is_in_part, columns);
  for (const db::Row& row :
       db.query(sql, part.session, part.scope.workspace, part.scope.project, arrived))
    visit(observation_from(row));
}

std::int64_t count(db::Connection& db, const Part& part) {
  static const std::string sql =
      fmt::format("SELECT COUNT(*) FROM observations WHERE {}", is_in_part);
  return db.value<std::int64_t>(sql, part.session, part.scope.workspace, part.scope.project);
}

// An aggregate gives one row even when nothing matches, so the result of next needs no check. MIN
// and MAX are NULL then and become 0, which makes seconds() 0 as well.
Extent extent(db::Connection& db, const Part& part) {
  static const std::string sql = fmt::format(
      "SELECT COUNT(*), COALESCE(MIN(created_at), 0), COALESCE(MAX(created_at), 0)"
      " FROM observations WHERE {}",
      is_in_part);
  db::Rows rows = db.query(sql, part.session, part.scope.workspace, part.scope.project);
  rows.next();
  const db::Row& row = rows.row();
  return {row.get<std::int64_t>(0), row.get<Micros>(1), row.get<Micros>(2)};
}

std::optional<Observation> find(db::Connection& db, const Uuid& observation) {
  static const std::string sql = fmt::format("SELECT {} FROM observations WHERE id = ?1", columns);
  db::Rows rows = db.query(sql, observation);
  return rows.next() ? std::optional(observation_from(rows.row())) : std::nullopt;
}

// A file that ten calls touched comes once; rows without a path are left out.
std::vector<std::string> files_touched(db::Connection& db, const Part& part) {
  static const std::string sql = fmt::format(
      "SELECT DISTINCT file_path FROM observations WHERE {} AND file_path IS NOT NULL"
      " ORDER BY file_path",
      is_in_part);
  return db.all<std::string>(sql, part.session, part.scope.workspace, part.scope.project);
}

}  // namespace orvane::observations
