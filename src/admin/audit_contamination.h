// GET /admin/audit-contamination
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

struct ContaminationQuery {
  // Blank text counts as not given. With neither name the whole store is searched.
  std::optional<std::string> workspace;  // both or none
  std::optional<std::string> project;
  static const record::Table& table();
};
// One record serves both checks: the first six fields are set for both, and the optional ones
// depend on the check.
struct ContaminationFinding {
  std::string check;  // "session_wrong_bucket" or "project_name_collision"
  std::string confidence;
  std::string entity_kind;
  // The session's or the project's id, as entity_kind says, without hyphens.
  std::string entity_id;
  std::string landed_workspace;
  std::string landed_project;
  // This and cwd are set for misplaced sessions only; the fields after them for name collisions
  // only.
  std::optional<std::string> expected_project;
  std::optional<std::string> cwd;
  // All the names in one text, separated by ", ".
  std::optional<std::string> peer_projects;
  std::optional<std::uint64_t> pages;
  std::optional<std::uint64_t> sessions;
  std::optional<std::string> collision_kind;
  std::optional<std::int64_t> last_activity_us;
  static const record::Table& table();
};
struct ContaminationSummary {
  // Goes up by one with each finding of its check, as does the counter below.
  std::uint64_t sessions_misbucketed = 0;
  std::uint64_t project_name_collisions = 0;
  static const record::Table& table();
};
struct ContaminationReport {
  ContaminationSummary summary;
  std::vector<ContaminationFinding> findings;
  static const record::Table& table();
};
// Changes nothing.
ContaminationReport audit_contamination(const ContaminationQuery& query, const Context& context);

}  // namespace orvane::admin
