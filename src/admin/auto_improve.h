// POST /admin/auto-improve and POST /admin/auto-improve/report
#pragma once

#include "admin/operation.h"
#include "admin/staged_report.h"
#include "core/project_names.h"
#include "knowledge/reviews/improvement_statistics.h"
#include "knowledge/reviews/improver.h"

namespace orvane::admin {

// With the limits of whoever asks; what is left out has its built-in value.
struct AutoImproveRequest : AutoImproveSettings {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};
  Uuid session_id;
  // Clients of former versions sent these, and must not believe that they count.
  std::optional<json::Value> former_eval;
  std::optional<bool> dry_run;
  std::optional<bool> stage;
  std::optional<std::string> mode;

  static const record::Table& table();
};
knowledge::ImprovementReport auto_improve(const AutoImproveRequest& request,
                                            const Context& context);

struct ReportRequest {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};
  std::uint32_t since_days = 30;
  std::uint64_t limit = 10;
  bool stage = false;  // proposes the report as a page

  static const record::Table& table();
};
// The statistics, or a StagedReport.
json::Value auto_improve_report(const ReportRequest& request, const Context& context);

}  // namespace orvane::admin
