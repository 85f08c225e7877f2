/*
 * Moves, joins and cleans up the rows of projects and sessions by turning one constant list of
 * tables into UPDATE and DELETE statements. An entry says which columns name project and
 * workspace, which condition selects the rows of a session, and what to settle before a join; the
 * loops skip entries that lack the part they need. A transfer has two steps: UPDATE OR IGNORE
 * takes what fits, then a DELETE with the same condition drops what stayed behind. The order of
 * the list matters, and forget_session runs it backwards. No function here begins a transaction,
 * so undoing a half-done run is up to the caller.
 */
#include "store/projects/belongings.h"

#include <fmt/format.h>

#include <optional>
#include <ranges>
#include <string>
#include <vector>

namespace orvane::belongings {
namespace {

// The usual names. agent_messages spells out its own pairs in the list, because a message names
// two projects.
constexpr std::string_view workspace_column = "workspace_id", project_column = "project_id";

// Gives an entry both columns, so that move and join both handle it. Tables without a workspace
// column, such as ingest_keys, are written out in the list with that part empty, since move would
// otherwise name a column that does not exist.
constexpr Table of_project(std::string_view name, std::string_view of_session = "",
                           std::string_view before_joining = "") {
  return {name, project_column, workspace_column, of_session, before_joining};
}
// Yields the same value as of_nobody: a name with all else empty, so that the loops below pass
// over it. Such entries serve the comparison with the schema, and the two function names only tell
// a reader why nothing is done.
constexpr Table with_other_rows(std::string_view name) { return {.name = name}; }
constexpr Table of_nobody(std::string_view name) { return {.name = name}; }

// Conditions for sessions are pasted into a WHERE in front of an AND, so one with OR at its top
// level would need parentheses of its own. ?1 is the session's id in all of them.
constexpr std::string_view session = "session_id = ?1";
// Reaches rows through their run, so it finds them only while the runs of the session exist. As
// forget_session goes backwards, auto_improve_runs has to stand in the list before the tables that
// look it up.
constexpr std::string_view of_run = "run_id IN (SELECT id FROM auto_improve_runs WHERE session_id = ?1)";

// In the order in which they change: entities link to pages of their own project only.
constexpr Table all_tables[] = {
    of_project("pages"),
    of_project("sessions", "id = ?1"),
    of_project("observations", session),
    of_project("handoffs", "from_session_id = ?1"),
    of_project("audit_log"),
    of_project("auto_improve_runs", session),
    of_project("auto_improve_proposals", of_run,
               "UPDATE auto_improve_proposals AS own SET status = 'conflict', decision_reason ="
               " 'source project merged into another project' WHERE project_id = ?2 AND status = 'pending'"
               " AND EXISTS (SELECT 1 FROM auto_improve_proposals other WHERE other.project_id = ?1"
               "  AND other.status = 'pending' AND other.target_path = own.target_path)"),
    of_project("auto_improve_rejections", "source_run_id IN (SELECT id FROM auto_improve_runs WHERE session_id = ?1)"),
    of_project("auto_improve_scheduler_claims", session),
    of_project("auto_improve_scheduler_state", "",
               "UPDATE auto_improve_scheduler_state AS own SET"
               " watermark_ended_at = MAX(own.watermark_ended_at, other.watermark_ended_at),"
               " initialized_at = MIN(own.initialized_at, other.initialized_at)"
               " FROM auto_improve_scheduler_state other"
               " WHERE own.project_id = ?1 AND other.project_id = ?2"),
    of_project("session_consolidation_jobs", session),
    // The other's sessions have their own failures to be compared.
    of_project("model_work", "subject = ?1",
               "DELETE FROM model_work WHERE project_id = ?2 AND pass = 'comparison'"),
    of_project("consolidation_chunk_progress", session),
    {"ingest_keys", project_column, "", session},
    {"session_visits", project_column, "", session},
    {"checkout_settings", project_column},
    of_project("retrieval_history", session),
    of_project("query_page_signals"),
    of_project("page_feedback"),
    of_project("page_sources"),
    of_project("entities", "",
               "INSERT OR IGNORE INTO entity_page_links (entity_id, page_id, valid_from, superseded_at)"
               " SELECT known.id, link.page_id, link.valid_from, link.superseded_at"
               " FROM entities own JOIN entity_page_links link ON link.entity_id = own.id"
               " JOIN entities known ON known.project_id = ?1 AND known.name = own.name"
               " WHERE own.project_id = ?2"),
    // Streams of work in one checkout are told apart by their names.
    of_project("workstreams", "",
               "UPDATE workstreams AS own SET name = name || '-from-' || uuid_text(own.id)"
               " WHERE project_id = ?2 AND EXISTS (SELECT 1 FROM workstreams other"
               "  WHERE other.project_id = ?1 AND other.repo_fingerprint = own.repo_fingerprint"
               "  AND other.worktree_fingerprint = own.worktree_fingerprint AND other.owner_user IS own.owner_user"
               "  AND other.name = own.name)"),
    of_project("profile_candidates", "source_kind = 'prompt' AND source_ref = 'session:' || uuid_text(?1)"),
    of_project("profile_entry_ledger", "",
               "UPDATE profile_entry_ledger AS own SET topic_key = other.topic_key, written_at = other.written_at"
               " FROM profile_entry_ledger other WHERE own.project_id = ?1 AND other.project_id = ?2"
               " AND other.path = own.path AND other.written_at > own.written_at"),
    // What was not read in one of them must be: nothing is counted twice.
    of_project("profile_harvest_marks", "",
               "UPDATE profile_harvest_marks AS own SET"
               " observations_until = MIN(own.observations_until, other.observations_until),"
               " pages_until = MIN(own.pages_until, other.pages_until)"
               " FROM profile_harvest_marks other WHERE own.project_id = ?1 AND other.project_id = ?2"),
    of_project("project_grants", "",
               "UPDATE project_grants AS own SET level = 'write' FROM project_grants other"
               " WHERE own.project_id = ?1 AND other.project_id = ?2 AND other.user_id = own.user_id"
               " AND other.level = 'write'"),
    {"agent_messages", "from_project_id", "from_workspace_id", "from_session_id = ?1"},
    {"agent_messages", "to_project_id", "to_workspace_id"},
    {"sessions_kept_out", project_column},
    {"project_traces", project_column},

    with_other_rows("auto_improve_proposal_events"),
    with_other_rows("entity_page_links"),
    with_other_rows("links"),
    with_other_rows("managed_runs"),
    with_other_rows("page_abstract_embeddings"),
    with_other_rows("page_access"),
    with_other_rows("page_embed_failures"),
    with_other_rows("page_embeddings"),
    with_other_rows("page_evidence"),
    with_other_rows("retrieval_history_hits"),
    with_other_rows("session_usage"),
    with_other_rows("token_call_tools"),
    with_other_rows("token_calls"),
    with_other_rows("workstream_events"),
    with_other_rows("workstream_native_sessions"),

    of_nobody("api_credential_pepper_state"),
    of_nobody("api_credentials"),
    of_nobody("backfill_watermarks"),
    of_nobody("bootstrap_chunk_progress"),  // nobody knows whose its texts are: see `forget`
    of_nobody("client_activity"),
    of_nobody("clock_stretches"),
    of_nobody("endings"),
    of_nobody("human_auth_state"),
    of_nobody("maintenance_scheduler_state"),
    of_nobody("projects"),
    of_nobody("purged_scopes"),
    of_nobody("purged_sessions"),
    of_nobody("root_owner"),
    of_nobody("users"),
    of_nobody("visitors"),
    of_nobody("web_sessions"),
    of_nobody("wiki_file_fingerprints"),  // of files that have gone: see `forget`
    of_nobody("wiki_migrations"),
    of_nobody("wiki_moves"),
    of_nobody("workspace_grants"),
    of_nobody("workspaces"),
};

std::uint64_t count(int changes) { return static_cast<std::uint64_t>(changes); }

// A session that goes elsewhere by itself loses the name that people gave it. One that they put where it belongs
// does not.
class SessionNames {
 public:
  // Has to run before the first table changes, since it keeps what the rows say at that moment.
  // Sessions without a name are left out, and give_back does not touch them.
  SessionNames(db::Connection& db, std::string_view condition, const Uuid& id) : db_(db) {
    for (const db::Row& row : db.query(
             fmt::format("SELECT id, display_name, display_name_updated_ns FROM sessions"
                         " WHERE display_name IS NOT NULL AND {}", condition),
             id))
      names_.push_back({row.get<Uuid>(0), row.get<std::string>(1), row.get<std::optional<std::int64_t>>(2)});
  }
  void give_back() {
    // Finds the sessions by id alone, which holds whatever project they are in by now. The time
    // goes back with the name, null included, so that the name does not look newly given.
    for (const auto& [session, name, time] : names_)
      db_.run("UPDATE sessions SET display_name = ?2, display_name_updated_ns = ?3 WHERE id = ?1", session, name,
              time);
  }

 private:
  struct Name {
    Uuid session;
    std::string name;
    std::optional<std::int64_t> time;
  };
  db::Connection& db_;
  std::vector<Name> names_;
};

// Gives the project the rows that the condition selects by ?1. Those that it has already are dropped.
std::uint64_t take_over(db::Connection& db, const Table& table, const Scope& project,
                        std::string_view condition, const Uuid& id) {
  // The second half keeps rows that are already at the target out of both statements. Without it
  // the DELETE would also hit what the UPDATE has just moved for a session, because a condition
  // such as session_id = ?1 still holds afterwards. A null project is not "different" in SQL, so
  // such rows are left alone.
  const std::string elsewhere = fmt::format("{} AND {} <> ?2", condition, table.project);
  // Without a workspace column the statement has no ?3, hence the two calls below with three and
  // with two values.
  const bool names_workspace = !table.workspace.empty();
  const std::string workspace = names_workspace ? fmt::format(", {} = ?3", table.workspace) : "";
  // OR IGNORE passes over a row that would break a uniqueness rule of the table, where a plain
  // UPDATE would fail as a whole.
  const std::string update = fmt::format("UPDATE OR IGNORE {} SET {} = ?2{} WHERE {}", table.name, table.project,
                                         workspace, elsewhere);
  const int changes = names_workspace ? db.run(update, id, project.project, project.workspace)
                                      : db.run(update, id, project.project);
  // What still matches was passed over above, because the target has a row with the same key. If
  // both projects hold a grant for one user, the target's row stays and the other is deleted here.
  db.run(fmt::format("DELETE FROM {} WHERE {}", table.name, elsewhere), id, project.project);
  // Only rows that moved are counted, not those dropped.
  return count(changes);
}

// Files that moved look changed to whoever compares them with these.
void forget_files(db::Connection& db, const Scope& project) {
  // Goes by the workspace in `project` too, so the caller must pass the scope that the files had
  // before the change.
  db.run("DELETE FROM wiki_file_fingerprints WHERE workspace_id = ?1 AND project_id = ?2",
         project.workspace, project.project);
}

}  // namespace

std::span<const Table> tables() { return all_tables; }

// Changes workspace columns only. Tables without one are skipped, as their rows keep following the
// project by its id.
Counts move(db::Connection& db, const Scope& project, const Uuid& to_workspace) {
  // The keys are views of names in the constant list, so they outlive this call. A table that was
  // visited has an entry even if nothing changed in it.
  Counts counts;
  for (const Table& table : all_tables) {
    if (table.workspace.empty()) continue;
    const std::string elsewhere = fmt::format("{} = ?1 AND {} <> ?2", table.project, table.workspace);
    // Added up because agent_messages stands in the list twice: a message from the project to
    // itself changes once as sent and once as received, which makes 2.
    counts[table.name] += count(db.run(
        fmt::format("UPDATE OR IGNORE {} SET {} = ?2 WHERE {}", table.name, table.workspace, elsewhere),
        project.project, to_workspace));
    // Whoever was at work while it moved before may have noted something in both places.
    db.run(fmt::format("DELETE FROM {} WHERE {}", table.name, elsewhere), project.project, to_workspace);
  }
  forget_files(db, project);
  return counts;
}

Counts join(db::Connection& db, const Scope& from, const Scope& into) {
  Counts counts;
  SessionNames names(db, "project_id = ?1", from.project);
  for (const Table& table : all_tables) {
    if (table.project.empty()) continue;
    // The values stand the other way round than in take_over: here ?1 is the project that stays
    // and ?2 the one that goes. This must come first, since take_over drops duplicates along with
    // whatever they alone knew. With harvest marks of 50 in `into` and 30 in `from`, the row of
    // `into` becomes 30 before the other is dropped.
    if (!table.before_joining.empty()) db.run(table.before_joining, into.project, from.project);
    counts[table.name] +=
        take_over(db, table, into, fmt::format("{} = ?1", table.project), from.project);
  }
  // After the loop, so that no later step of the transfer can take the names away again.
  names.give_back();
  forget_files(db, from);
  return counts;
}

// Picks rows by session, so they may come from several projects at once. Tables without such a
// condition, pages among them, stay where they are, and therefore no file fingerprints need to go.
Counts move_session(db::Connection& db, const Uuid& session, const Scope& to) {
  Counts counts;
  SessionNames names(db, "id = ?1", session);
  for (const Table& table : all_tables)
    if (!table.of_session.empty())
      counts[table.name] += take_over(db, table, to, table.of_session, session);
  names.give_back();
  return counts;
}

// Going backwards also deletes proposals and rejections before the runs through which their
// conditions find them.
void forget_session(db::Connection& db, const Uuid& session) {
  // The session after all that is its own, which would belong to none then, and stay.
  for (const Table& table : std::views::reverse(all_tables))
    if (!table.of_session.empty())
      db.run(fmt::format("DELETE FROM {} WHERE {}", table.name, table.of_session), session);
  // Done by hand, because a condition in the list would also make move_session carry these rows
  // along.
  db.run("DELETE FROM query_page_signals WHERE last_session = uuid_text(?1)", session);
}

void forget(db::Connection& db, const Scope& project) {
  forget_files(db, project);
  // The audit rows stay, but lose their details. The braces are plain text, as this string does
  // not pass through fmt.
  db.run("UPDATE audit_log SET detail = '{}' WHERE project_id = ?1", project.project);
  // An interrupted bootstrap of any project begins anew.
  db.run("DELETE FROM bootstrap_chunk_progress");
}

}  // namespace orvane::belongings
