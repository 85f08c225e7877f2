// How a project has learned from its sessions of late: what became of the proposals, and what that
// means.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/learning/proposal_counts.h"
#include "store/projects/scope.h"

namespace orvane::knowledge {

struct ImprovementParams {
  std::uint32_t since_days = 0;
  std::uint64_t top_limit = 0;

  static const record::Table& table();
};

// Shares of the proposals that somebody has decided on, from 0 to 1.
struct DecisionRates {
  std::uint64_t denominator = 0;
  double approved_rate = 0;
  double rejected_rate = 0;
  double conflict_rate = 0;
  double failed_rate = 0;

  static const record::Table& table();
};

struct ImprovementFinding {
  std::string kind;
  std::string severity;  // "info" or "warning"
  std::string message;
  std::optional<json::Value> detail{};

  static const record::Table& table();
};

struct ImprovementStatistics {
  std::string workspace;
  std::string project;
  std::string generated_at;
  Micros since_created_at = 0;
  std::string summary;
  ImprovementParams params;
  ProposalCounts aggregate;
  DecisionRates terminal_rates;
  std::vector<ImprovementFinding> findings;
  std::vector<std::string> blind_spots;

  static ImprovementStatistics of(db::Connection& db, const ResolvedScope& project,
                                  std::uint32_t days, std::uint64_t most, Micros now);
  // From the counts, all else but the names and the time.
  void draw_conclusions();
  // As a page.
  std::string markdown() const;

  static const record::Table& table();
};

}  // namespace orvane::knowledge
