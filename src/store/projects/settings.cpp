/*
 * Reads and changes what is set for a project: its access mode, its part in profiles and its
 * defaults for retrieval. The last two exist at two levels: the row in projects holds for
 * everybody, and a row in checkout_settings takes precedence for one owner. Their setters compare
 * with the value in force and write only on a difference. The access mode has just the one level,
 * and a change to it is recorded in the audit log.
 */
#include "store/projects/settings.h"

#include <fmt/format.h>

#include "base/json.h"
#include "base/time.h"
#include "store/people/audit_log.h"

namespace orvane::project_settings {

// Returns the mode that held before, or nothing for an unknown project. Setting the mode that is
// already there returns it without an update or an audit entry.
std::optional<AccessMode> set_access_mode(db::Connection& db, const Uuid& id, AccessMode mode,
                                          const std::optional<Uuid>& author) {
  const auto project = projects::get(db, id);
  if (!project) return std::nullopt;
  if (project->access_mode == mode) return mode;
  db.run("UPDATE projects SET access_mode = ?1 WHERE id = ?2", record::name(mode), id);
  audit::record(db,
                {.op = "set_project_access",
                 .workspace = project->scope.workspace,
                 .project = id,
                 .author = author,
                 .detail = json::write({{"previous", record::name(project->access_mode)},
                                        {"mode", record::name(mode)}})},
                now_micros());
  return project->access_mode;
}

namespace {

// A person without settings of their own has those that are said for all.
void begin_own(db::Connection& db, const Uuid& project, const std::string& owner) {
  // Copies all four shared values, because the setters then update only two of them. An existing
  // row is kept as it is. The columns are matched by position, so their order must follow that of
  // the table.
  db.run("INSERT OR IGNORE INTO checkout_settings SELECT id, ?2, profile_contribute, profile_consume,"
         " default_result_limit, min_relevance FROM projects WHERE id = ?1",
         project, owner);
}

// The columns of the one who asks.
db::Rows settings_of(db::Connection& db, std::string_view columns, const Uuid& project, const Owner& owner) {
  // Callers take only the first row, so the owner's own stands before the shared one. Column names
  // cannot be bound as parameters and go in as text; both callers pass literals.
  const std::string sql = fmt::format(
      "SELECT {0} FROM checkout_settings WHERE project_id = ?1 AND owner_user = ?2 UNION ALL"
      " SELECT {0} FROM projects WHERE id = ?1",
      columns);
  return db.query(sql, project, owner);
}

}  // namespace

ProfileParticipation profile_participation(db::Connection& db, const Uuid& project, const Owner& owner) {
  db::Rows rows = settings_of(db, "profile_contribute, profile_consume", project, owner);
  if (!rows.next()) return {};
  return {rows.row().get<bool>(0), rows.row().get<bool>(1)};
}

void set_profile_participation(db::Connection& db, const Uuid& project,
                               const ProfileParticipation& flags, const Owner& owner) {
  // Every event of an agent brings these along: only a change may cost a write.
  if (flags == profile_participation(db, project, owner)) return;
  // The row must exist before the UPDATE, which would otherwise match nothing and lose the change.
  if (owner) {
    begin_own(db, project, *owner);
    db.run("UPDATE checkout_settings SET profile_contribute = ?3, profile_consume = ?4"
           " WHERE project_id = ?1 AND owner_user = ?2",
           project, *owner, flags.contributes, flags.consumes);
  } else {
    // Owners with a row of their own keep their values; this reaches only those without one.
    db.run("UPDATE projects SET profile_contribute = ?2, profile_consume = ?3 WHERE id = ?1", project, flags.contributes,
           flags.consumes);
  }
}

// Returns an SQL condition for queries that call the projects table `p`. `owner` is a piece of
// SQL, such as a placeholder, not a user's id. An own 0 beats a shared 1; without an own row the
// shared value decides.
std::string contributes(std::string_view owner) {
  return fmt::format(
      "COALESCE((SELECT own.profile_contribute FROM checkout_settings own"
      " WHERE own.project_id = p.id AND own.owner_user = {}), p.profile_contribute) = 1",
      owner);
}

std::vector<projects::Project> kept_from_profiles(db::Connection& db) {
  std::vector<projects::Project> kept;
  // Looks at the shared flag only; what single owners have set for themselves does not count here.
  for (const db::Row& row : db.query(fmt::format(
           "{} WHERE p.profile_contribute = 0 ORDER BY w.name, p.name", projects::select)))
    kept.push_back(projects::from_row(row));
  return kept;
}

RetrievalDefaults retrieval_defaults(db::Connection& db, const Uuid& project, const Owner& owner) {
  db::Rows rows = settings_of(db, "default_result_limit, min_relevance", project, owner);
  if (!rows.next()) return {};
  // Both columns may be NULL, which is read as "not set" and stays distinct from 0.
  return {rows.row().get<std::optional<std::uint32_t>>(0), rows.row().get<std::optional<float>>(1)};
}

void set_retrieval_defaults(db::Connection& db, const Uuid& project,
                            const RetrievalDefaults& defaults, const Owner& owner) {
  if (defaults == retrieval_defaults(db, project, owner)) return;
  if (owner) {
    begin_own(db, project, *owner);
    db.run("UPDATE checkout_settings SET default_result_limit = ?3, min_relevance = ?4"
           " WHERE project_id = ?1 AND owner_user = ?2",
           project, *owner, defaults.result_limit, defaults.min_relevance);
  } else {
    db.run("UPDATE projects SET default_result_limit = ?2, min_relevance = ?3 WHERE id = ?1", project,
           defaults.result_limit, defaults.min_relevance);
  }
}

}  // namespace orvane::project_settings
