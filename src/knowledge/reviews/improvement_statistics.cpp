/*
 * Turns the counts of a project's proposals into rates, findings and a summary, and writes them
 * out as a page or as records. ImprovementStatistics::of fetches the counts for a window of days
 * and calls draw_conclusions, which fills the fields that follow from them. markdown and the
 * record tables compute no conclusions of their own, so draw_conclusions has to run before either
 * is used. Pending and maintenance proposals show up in counts and findings but stay out of the
 * rates.
 */
#include "knowledge/reviews/improvement_statistics.h"

#include <algorithm>
#include <fmt/format.h>

#include "core/clip.h"

namespace orvane::knowledge {
namespace {

using Counts = std::vector<ProposalCount>;

// A key that isn't among the counts has a count of zero.
std::uint64_t count_of(const Counts& counts, std::string_view key) {
  const auto found = std::ranges::find(counts, key, &ProposalCount::key);
  return found == counts.end() ? 0 : found->count;
}

// The ellipsis comes on top of the limit, so a cut text is one character longer than most.
std::string cut(std::string_view text, std::size_t most) {
  const std::string_view beginning = first_characters(text, most);
  return beginning.size() < text.size() ? std::string(beginning) + "…" : std::string(text);
}

// Six approved, three rejected, one conflict and five pending give a denominator of 10 and shares
// of 0.6, 0.3, 0.1 and 0. A status other than these four is left out of the sum.
DecisionRates rates_of(const Counts& by_status) {
  const std::uint64_t approved = count_of(by_status, "approved"),
                      rejected = count_of(by_status, "rejected"),
                      conflicts = count_of(by_status, "conflict"),
                      failed = count_of(by_status, "failed"),
                      all = approved + rejected + conflicts + failed;
  // Without decisions the shares are 0. Dividing zero by zero would put NaN into the report.
  const auto share = [&](std::uint64_t count) {
    return all ? static_cast<double>(count) / static_cast<double>(all) : 0.0;
  };
  return {all, share(approved), share(rejected), share(conflicts), share(failed)};
}

// The findings don't exclude one another: a project without decisions can still have pending
// proposals. Their order here is their order on the page. The list is empty when there are
// decisions and nothing else stands out.
std::vector<ImprovementFinding> findings_in(const ProposalCounts& counts, bool has_decisions) {
  std::vector<ImprovementFinding> findings;
  // Whatever goes through here is "info". The repeated rejections below are warnings and are added
  // directly.
  const auto found = [&](std::string_view kind, std::string message,
                         std::optional<json::Value> detail = {}) {
    findings.push_back({std::string(kind), "info", std::move(message), std::move(detail)});
  };
  if (!has_decisions)
    found("no_terminal_learning_proposals",
          "No terminal learning proposals in the selected window.");
  if (const std::uint64_t pending = count_of(counts.proposals_by_status, "pending"))
    found(
        "pending_learning_proposals_excluded",
        fmt::format("{} pending learning proposal(s) are counted but excluded from terminal rates.",
                    pending),
        json::Object{{"pending", pending}});
  std::uint64_t reports = 0;
  // The kinds are added up for a single finding. The page lists them one by one in its counts.
  for (const ProposalCount& kind : counts.maintenance_proposals_by_kind) reports += kind.count;
  if (reports > 0)
    found("maintenance_proposals_excluded",
          fmt::format("{} maintenance/report proposal(s) are excluded from learning metrics.",
                      reports),
          json::Object{{"maintenance_proposals", reports}});
  if (const std::uint64_t refused = counts.eval_gate_rejections)
    found("eval_gate_rejections_seen",
          fmt::format("{} eval-gate rejection(s) were recorded. This report does not infer eval "
                      "success rates or score deltas.",
                      refused),
          json::Object{{"eval_gate_rejections", refused}});
  for (const ProposalCount& repeated : counts.repeated_rejection_fingerprints) {
    // Message and detail carry the same cut text. A fingerprint of more than 64 characters
    // therefore can't be looked up by the detail as it stands.
    const std::string fingerprint = cut(repeated.key, 64);
    findings.push_back(
        {"repeated_rejection_fingerprint", "warning",
         fmt::format("Rejection fingerprint {} appeared {} times.", fingerprint, repeated.count),
         json::Object{{"fingerprint", fingerprint}, {"count", repeated.count}}});
  }
  return findings;
}

}  // namespace

ImprovementStatistics ImprovementStatistics::of(db::Connection& db, const ResolvedScope& project,
                                                std::uint32_t days, std::uint64_t most,
                                                Micros now) {
  // A hundred years of 365.25 days. The largest 32-bit number of days would be about 3.7 × 10^20
  // microseconds, more than 64 bits hold; with this limit the product stays near 3.2 × 10^15.
  constexpr std::uint32_t century = 36'525;
  // Only the start of the window is limited. The params below keep the days that were asked for.
  const Micros since = now - std::min(days, century) * micros_per_day;
  ImprovementStatistics statistics{.workspace = project.workspace,
                                   .project = project.project,
                                   .generated_at = rfc3339(now),
                                   .since_created_at = since,
                                   .params = {days, most},
                                   .aggregate = count_proposals(db, project.ids, since, most)};
  // Needs the aggregate and the params, both set above: the summary quotes the days.
  statistics.draw_conclusions();
  return statistics;
}

// Works in order: the rates first, then the findings, which ask whether there is a denominator,
// then the summary. Each field is assigned anew and not added to, so calling it again after a
// change of the counts leaves nothing stale behind.
void ImprovementStatistics::draw_conclusions() {
  // The reference is to the member that has just been assigned, not to a temporary.
  const DecisionRates& rates = terminal_rates = rates_of(aggregate.proposals_by_status);
  findings = findings_in(aggregate, rates.denominator > 0);
  // The rate is a share from 0 to 1 and is shown in percent: 6 approved of 10 reads as 60.0%.
  summary = rates.denominator
                ? fmt::format(
                      "{} run(s), {} terminal learning proposal(s), {:.1f}% approved in the last "
                      "{} day(s).",
                      aggregate.run_count, rates.denominator, rates.approved_rate * 100,
                      params.since_days)
                : fmt::format("{} run(s), no terminal learning proposals in the last {} day(s).",
                              aggregate.run_count, params.since_days);
  // These hold whatever the counts are, and so are set even for a project without proposals.
  blind_spots = {
      "Provider/LLM errors before a run is staged may not appear in proposal or rejection counts.",
      "Eval-gate rejection reasons are counted, but eval success rates and score deltas are not "
      "persisted in this schema.",
      "Terminal rates use learning proposals only; pending and maintenance/report proposals are "
      "excluded from the denominator."};
}

// Prints the fields as they are. The headings stay when there is nothing to put under them, so
// that the page has the same shape for a project without proposals.
std::string ImprovementStatistics::markdown() const {
  std::string page = fmt::format(
      "# Auto-Improve Telemetry Report\n\n"
      "> Report-only: approving a staged copy of this report would store this page only. It does "
      "not edit rules, procedures, notes, or `_meta` pages.\n\n"
      "- Workspace: `{}`\n- Project: `{}`\n- Generated: `{}`\n- Window: last {} day(s) "
      "(`since_created_at={}`)\n"
      "- Summary: {}\n\n"
      "## Terminal Learning Proposal Rates\n\n"
      "Denominator: terminal learning proposals only (`approved`, `rejected`, `conflict`, "
      "`failed`). Pending proposals and maintenance/report proposals are excluded.\n\n"
      "- Denominator: {}\n- Approved: {:.1f}%\n- Rejected: {:.1f}%\n- Conflict: {:.1f}%\n- "
      "Failed: {:.1f}%\n\n"
      "## Counts\n\n",
      workspace, project, generated_at, params.since_days, since_created_at, summary,
      terminal_rates.denominator, terminal_rates.approved_rate * 100,
      terminal_rates.rejected_rate * 100, terminal_rates.conflict_rate * 100,
      terminal_rates.failed_rate * 100);
  // The pairs refer to the lists in the aggregate and copy none of them. The order here is the
  // order on the page.
  const std::pair<std::string_view, const Counts&> sections[] = {
      {"Learning proposals by status", aggregate.proposals_by_status},
      {"Learning proposals by operation", aggregate.proposals_by_operation},
      {"Learning proposals by edit mode", aggregate.proposals_by_edit_mode},
      {"Learning proposals by kind", aggregate.proposals_by_kind},
      {"Maintenance/report proposals by kind", aggregate.maintenance_proposals_by_kind},
      {"Top learning targets", aggregate.top_targets},
      {"Rejections by reason", aggregate.rejections_by_reason},
      {"Repeated rejection fingerprints", aggregate.repeated_rejection_fingerprints},
      {"Rejected targets", aggregate.rejected_targets},
  };
  for (const auto& [title, counts] : sections) {
    page += fmt::format("### {}\n\n", title);
    for (const auto& [key, count] : counts)
      page += fmt::format("- `{}`: {}\n", cut(key, 96), count);
    // Either way a blank line follows, which the next heading needs: the entries end with one line
    // break of their own, while "- None" brings both. The findings below do the same.
    page += counts.empty() ? "- None\n\n" : "\n";
  }
  page += "## Findings\n\n";
  for (const ImprovementFinding& finding : findings)
    page += fmt::format("- **{}** ({}) — {}\n", finding.kind, finding.severity, finding.message);
  page += findings.empty() ? "No telemetry findings.\n\n" : "\n";
  page += "## Known Blind Spots\n\n";
  // There is no text for an empty list, since draw_conclusions always fills this one.
  for (const std::string& blind_spot : blind_spots) page += fmt::format("- {}\n", blind_spot);
  return page;
}

// --- Records -------------------------------------------------------------------------------------

const record::Table& ImprovementParams::table() {
  using P = ImprovementParams;
  // Built at the first call and kept until the program ends, so the returned reference stays
  // valid. The names in quotes are those of the record and needn't match the C++ ones: here the
  // type is called differently.
  static const auto table = record::Table::of<P>("AutoImproveTelemetryParams",
                                                 {
                                                     record::required<&P::since_days>("since_days"),
                                                     record::required<&P::top_limit>("top_limit"),
                                                 });
  return table;
}

const record::Table& DecisionRates::table() {
  using record::required;
  using R = DecisionRates;
  // The denominator goes out with the rates because four zeros alone wouldn't tell a reader that
  // nothing was decided.
  static const auto table = record::Table::of<R>("AutoImproveTerminalRates",
                                                 {
                                                     required<&R::denominator>("denominator"),
                                                     required<&R::approved_rate>("approved_rate"),
                                                     required<&R::rejected_rate>("rejected_rate"),
                                                     required<&R::conflict_rate>("conflict_rate"),
                                                     required<&R::failed_rate>("failed_rate"),
                                                 });
  return table;
}

const record::Table& ImprovementFinding::table() {
  using F = ImprovementFinding;
  // The detail is the one optional field, as a finding such as the missing decisions has none.
  static const auto table = record::Table::of<F>(
      "AutoImproveTelemetryFinding", {
                                         record::required<&F::kind>("kind"),
                                         record::required<&F::severity>("severity"),
                                         record::required<&F::message>("message"),
                                         record::optional<&F::detail>("detail").left_out(),
                                     });
  return table;
}

const record::Table& ImprovementStatistics::table() {
  using record::required;
  using S = ImprovementStatistics;
  // The conclusions are written as fields next to the counts they come from, so a reader of the
  // record needn't work them out.
  static const auto table = record::Table::of<S>(
      "AutoImproveTelemetryReport", {
                                        required<&S::workspace>("workspace"),
                                        required<&S::project>("project"),
                                        required<&S::generated_at>("generated_at"),
                                        required<&S::since_created_at>("since_created_at"),
                                        required<&S::summary>("summary"),
                                        required<&S::params>("params"),
                                        required<&S::aggregate>("aggregate"),
                                        required<&S::terminal_rates>("terminal_rates"),
                                        required<&S::findings>("findings"),
                                        required<&S::blind_spots>("blind_spots"),
                                    });
  return table;
}

}  // namespace orvane::knowledge
