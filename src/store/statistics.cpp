#include "store/statistics.h"

namespace orvane::statistics {

const record::Table& ProjectCounts::table() {
  static const auto table = record::Table::of<ProjectCounts>("ProjectCounts", {
      record::required<&ProjectCounts::pages_latest>("pages_latest"),
      record::required<&ProjectCounts::pages_all>("pages_all"),
      record::required<&ProjectCounts::sessions>("sessions"),
      record::required<&ProjectCounts::observations>("observations"),
      record::required<&ProjectCounts::evidence_rows>("evidence_rows"),
  });
  return table;
}

ProjectCounts project_counts(db::Connection& db, const Scope& scope) {
  const auto count = [&](std::string_view sql) {
    return db.value<std::uint64_t>(sql, scope.workspace, scope.project);
  };
  return {
      .pages_latest = count("SELECT COUNT(*) FROM pages WHERE workspace_id = ?1 AND project_id = "
                            "?2 AND is_latest = 1"),
      .pages_all = count("SELECT COUNT(*) FROM pages WHERE workspace_id = ?1 AND project_id = ?2"),
      .sessions =
          count("SELECT COUNT(*) FROM sessions WHERE workspace_id = ?1 AND project_id = ?2"),
      .observations =
          count("SELECT COUNT(*) FROM observations WHERE workspace_id = ?1 AND project_id = ?2"),
      .evidence_rows =
          count("SELECT COUNT(*) FROM page_evidence JOIN pages ON pages.id = page_evidence.page_id "
                "WHERE pages.workspace_id = ?1 AND pages.project_id = ?2"),
  };
}

}  // namespace orvane::statistics
