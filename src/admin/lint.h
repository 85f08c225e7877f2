// POST /admin/lint
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"
#include "core/project_names.h"
#include "knowledge/upkeep/lint_finding.h"
#include "store/pages/source_files.h"

namespace orvane::admin {

struct LintRequest {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};
  bool dry_run = false;
  bool no_llm = false;
  std::optional<std::vector<SourceDrift>> code_stale;  // what the caller sees in a checkout, if any

  static constexpr std::size_t most_drift = 512;
  static const record::Table& table();
};

// Looks through the project's wiki, and leaves what it finds in _lint/report.md.
knowledge::LintReport lint(const LintRequest& request, const Context& context);

}  // namespace orvane::admin
