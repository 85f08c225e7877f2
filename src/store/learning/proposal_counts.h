// How proposals have fared in a project. What the program says of itself (its reports) counts apart
// from what sessions taught.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane {

struct ProposalCount {
  std::string key;
  std::uint64_t count = 0;

  static const record::Table& table();
};

// The most frequent come first.
struct ProposalCounts {
  std::uint64_t run_count = 0;
  std::uint64_t runs_with_learning_proposals = 0;
  std::vector<ProposalCount> proposals_by_status;
  std::vector<ProposalCount> proposals_by_operation;
  std::vector<ProposalCount> proposals_by_edit_mode;
  std::vector<ProposalCount> proposals_by_kind;
  std::vector<ProposalCount> maintenance_proposals_by_kind;
  std::vector<ProposalCount> top_targets;
  std::vector<ProposalCount> rejections_by_reason;
  std::uint64_t eval_gate_rejections = 0;
  std::vector<ProposalCount> repeated_rejection_fingerprints;
  std::vector<ProposalCount> rejected_targets;

  static const record::Table& table();
};

// Of all since then. `most` is for the lists that have no end: targets, reasons and fingerprints.
ProposalCounts count_proposals(db::Connection& db, const Scope& scope, Micros since,
                               std::uint64_t most);

}  // namespace orvane
