#include "store/projects/settings.h"

#include <fmt/format.h>

#include "base/json.h"
#include "base/time.h"
#include "store/people/audit_log.h"

namespace orvane::project_settings {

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

ProfileParticipation profile_participation(db::Connection& db, const Uuid& project) {
  db::Rows rows =
      db.query("SELECT profile_contribute, profile_consume FROM projects WHERE id = ?1", project);
  if (!rows.next()) return {};
  return {rows.row().get<bool>(0), rows.row().get<bool>(1)};
}

void set_profile_participation(db::Connection& db, const Uuid& project,
                               const ProfileParticipation& flags) {
  // Every event of an agent brings these along: only a change may cost a write.
  db.run(
      "UPDATE projects SET profile_contribute = ?2, profile_consume = ?3"
      " WHERE id = ?1 AND (profile_contribute <> ?2 OR profile_consume <> ?3)",
      project, flags.contributes, flags.consumes);
}

std::vector<projects::Project> kept_from_profiles(db::Connection& db) {
  std::vector<projects::Project> kept;
  for (const db::Row& row : db.query(fmt::format(
           "{} WHERE p.profile_contribute = 0 ORDER BY w.name, p.name", projects::select)))
    kept.push_back(projects::from_row(row));
  return kept;
}

RetrievalDefaults retrieval_defaults(db::Connection& db, const Uuid& project) {
  db::Rows rows =
      db.query("SELECT default_result_limit, min_relevance FROM projects WHERE id = ?1", project);
  if (!rows.next()) return {};
  return {rows.row().get<std::optional<std::uint32_t>>(0), rows.row().get<std::optional<float>>(1)};
}

void set_retrieval_defaults(db::Connection& db, const Uuid& project,
                            const RetrievalDefaults& defaults) {
  db.run(
      "UPDATE projects SET default_result_limit = ?2, min_relevance = ?3"
      " WHERE id = ?1 AND (default_result_limit IS NOT ?2 OR min_relevance IS NOT ?3)",
      project, defaults.result_limit, defaults.min_relevance);
}

}  // namespace orvane::project_settings
