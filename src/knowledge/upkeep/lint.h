// Looks through the wiki of a project for what is outdated, said twice, broken or disputed. Changes
// nothing but the page that tells of it (lint_report.h).
#pragma once

#include <stop_token>
#include <vector>

#include "core/settings.h"
#include "core/vector_space.h"
#include "knowledge/upkeep/lint_finding.h"
#include "llm/model.h"
#include "store/pages/source_files.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct LintRequest {
  Scope project;
  // Of the files that pages describe, as a client sees them. When nobody has looked, what the last
  // one saw holds on.
  std::optional<std::vector<SourceDrift>> drift{};
  bool is_preview = false;             // writes nothing
  llm::Model* model = nullptr;         // that looks for contradictions, if any should
  std::optional<VectorSpace> space{};  // in which pages are compared, if they are
  // What a model found earlier is told again when none is asked now.
  bool repeats_last_pass = false;
  bool is_awaited = false;  // by somebody
  std::stop_token stop{};
};

// What a model fails to do is told in the answer, and costs none of the other findings.
LintReport lint(Wiki& wiki, const Config& config, const LintRequest& request);

}  // namespace orvane::knowledge
