// A report that waits as a page for somebody's decision.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/record.h"
#include "wiki/proposal_pages.h"

namespace orvane::admin {

// Joins a report with what staging it as proposals gave, so that one answer carries both.
template <class Report>
struct StagedReport {
  std::string run_id;
  std::vector<std::string> proposal_ids;
  std::vector<std::string> sidecar_paths;  // of the files that show them
  std::vector<SkippedProposal> skipped;
  Report report;

  // Takes the report by value and moves it in, so that a caller with a temporary makes no copy of
  // it.
  static StagedReport of(const wiki::Proposed& proposed, Report report) {
    StagedReport staged{.run_id = proposed.id.text(),
                        .sidecar_paths = proposed.files,
                        .skipped = proposed.skipped,
                        .report = std::move(report)};
    // Ids go out as text in the order of `proposed.proposals`; without any, the list is there but
    // empty.
    for (const Uuid& id : proposed.proposals) staged.proposal_ids.push_back(id.text());
    return staged;
  }

  static const record::Table& table() {
    using S = StagedReport;
    // Each instantiation has its own table, built at the first call, yet all bear the same name,
    // whatever `Report` is.
    static const auto table = record::Table::of<S>(
        "StageResponse", {
                             record::required<&S::run_id>("run_id"),
                             record::required<&S::proposal_ids>("proposal_ids"),
                             record::required<&S::sidecar_paths>("sidecar_paths"),
                             record::defaulted<&S::skipped>("skipped"),
                             record::required<&S::report>("report"),
                         });
    return table;
  }
};

}  // namespace orvane::admin
