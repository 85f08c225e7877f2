/*
 * Counts the proposals, runs and rejections of one project since a given time, in one query for
 * each number or list. count_proposals composes the FROM and WHERE parts as text, and Counting
 * puts a SELECT before them and binds the same scope and time to each. All these parts must
 * therefore use ?1 for the workspace, ?2 for the project and ?3 for the time. The tables at the
 * end give the results their outward names.
 */
#include "store/learning/proposal_counts.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>

namespace orvane {
namespace {

// Goes into the SQL as it stands, once after IN and otherwise after NOT IN, so a kind added here
// moves from the learned proposals to the maintenance ones everywhere.
constexpr std::string_view are_reports = "('curator_report', 'auto_improve_report')";

// Holds references only, so it must not outlive the connection and scope given to count_proposals.
struct Counting {
  db::Connection& db;
  const Scope& scope;
  const Micros since;

  // GROUP BY 1 means the first column, so the key may be an expression, such as a COALESCE. Equal
  // counts are ordered by key, which keeps the order, and what the limit cuts off, the same from
  // call to call.
  std::vector<ProposalCount> list(std::string_view key, std::string_view from, std::int64_t limit,
                                  std::string_view having = "") const {
    // The three texts become part of the SQL and have to be fixed pieces of it; values go in
    // through the numbered parameters.
    const std::string statement = fmt::format(
        "SELECT {} AS key, COUNT(*) AS count {} GROUP BY 1 {} ORDER BY count DESC, key LIMIT ?4",
        key, from, having);
    std::vector<ProposalCount> counts;
    for (const db::Row& row : db.query(statement, scope.workspace, scope.project, since, limit))
      counts.push_back({row.get<std::string>(0), row.get<std::uint64_t>(1)});
    return counts;
  }
  // What is counted may be more than a column: "DISTINCT run_id" makes three proposals of one run
  // count once.
  std::uint64_t count(std::string_view what, std::string_view from) const {
    return db.value<std::uint64_t>(fmt::format("SELECT COUNT({}) {}", what, from), scope.workspace,
                                   scope.project, since);
  }
};

}  // namespace

ProposalCounts count_proposals(db::Connection& db, const Scope& scope, Micros since,
                               std::uint64_t most) {
  // SQLite's limit is a signed number. Taking the minimum first keeps the cast in range: 2^63 + 5
  // becomes 2^63 - 1 and not something negative.
  constexpr auto all = std::numeric_limits<std::int64_t>::max();
  const auto top = static_cast<std::int64_t>(std::min<std::uint64_t>(most, all));
  const Counting counting{db, scope, since};
  // Ends with the bare column so that either IN or NOT IN can follow.
  const std::string proposals =
      "FROM auto_improve_proposals WHERE workspace_id = ?1 AND project_id = ?2"
      " AND staged_at >= ?3 AND kind ";
  const std::string learned = fmt::format("{} NOT IN {}", proposals, are_reports);
  // A rejection may have no proposal to join. Its kind is then null, and NULL NOT IN (...) would
  // drop the row; as '' it is in no list of reports and counts.
  const std::string rejections = fmt::format(
      "FROM auto_improve_rejections r LEFT JOIN auto_improve_proposals p"
      " ON p.id = r.source_proposal_id"
      " WHERE r.workspace_id = ?1 AND r.project_id = ?2 AND r.created_at >= ?3"
      " AND COALESCE(p.kind, '') NOT IN {}",
      are_reports);
  // Runs are dated by their creation, proposals by their staging, so a run from before that time
  // whose proposal came after it counts in the second number but not in the first. Lists by
  // status, operation, mode and kind are complete, the others end at top. Rejections without a
  // target share the key '(none)'.
  return {
      .run_count = counting.count("*",
                                  "FROM auto_improve_runs WHERE workspace_id = ?1"
                                  " AND project_id = ?2 AND created_at >= ?3"),
      .runs_with_learning_proposals = counting.count("DISTINCT run_id", learned),
      .proposals_by_status = counting.list("status", learned, all),
      .proposals_by_operation = counting.list("operation", learned, all),
      .proposals_by_edit_mode = counting.list("edit_mode", learned, all),
      .proposals_by_kind = counting.list("kind", learned, all),
      .maintenance_proposals_by_kind =
          counting.list("kind", fmt::format("{} IN {}", proposals, are_reports), all),
      .top_targets = counting.list("target_path", learned, top),
      .rejections_by_reason = counting.list("r.reason", rejections, top),
      .eval_gate_rejections = counting.count(
          "*", rejections +
                   " AND r.reason IN ('eval_gate_failed', 'eval_gate_timeout', 'eval_gate_error')"),
      .repeated_rejection_fingerprints =
          counting.list("r.normalized_fingerprint", rejections, top, "HAVING COUNT(*) > 1"),
      .rejected_targets = counting.list("COALESCE(r.target_path, '(none)')", rejections, top),
  };
}

// The outward name differs from the C++ one, as it does for the aggregate below.
const record::Table& ProposalCount::table() {
  using C = ProposalCount;
  static const auto table =
      record::Table::of<C>("AutoImproveTelemetryCount", {
                                                            record::required<&C::key>("key"),
                                                            record::required<&C::count>("count"),
                                                        });
  return table;
}

// All fields are required, so a project without proposals still yields zeros and empty lists.
const record::Table& ProposalCounts::table() {
  using record::required;
  using C = ProposalCounts;
  static const auto table = record::Table::of<C>(
      "AutoImproveTelemetryAggregate",
      {
          required<&C::run_count>("run_count"),
          required<&C::runs_with_learning_proposals>("runs_with_learning_proposals"),
          required<&C::proposals_by_status>("proposals_by_status"),
          required<&C::proposals_by_operation>("proposals_by_operation"),
          required<&C::proposals_by_edit_mode>("proposals_by_edit_mode"),
          required<&C::proposals_by_kind>("proposals_by_kind"),
          required<&C::maintenance_proposals_by_kind>("maintenance_proposals_by_kind"),
          required<&C::top_targets>("top_targets"),
          required<&C::rejections_by_reason>("rejections_by_reason"),
          required<&C::eval_gate_rejections>("eval_gate_rejections"),
          required<&C::repeated_rejection_fingerprints>("repeated_rejection_fingerprints"),
          required<&C::rejected_targets>("rejected_targets"),
      });
  return table;
}

}  // namespace orvane
