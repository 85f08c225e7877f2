/*
 * Runs the rule-based curator over one project and either returns its report or puts it up as a
 * proposal. The request's choice is checked first, before any lookup. The report is then made in a
 * store read, and only the staging branch goes on to the wiki, where the report becomes the body
 * and evidence of a single proposed page.
 */
#include "admin/curator.h"

#include <fmt/format.h>

#include "base/text.h"
#include "wiki/proposal_pages.h"

namespace orvane::admin {
namespace {

// Joins the two flags and the mode word into one answer. Flag and word may repeat each other, but
// a clash such as dry_run with mode "stage" is refused. With none of them given the result is
// false, so the report is only returned.
bool is_to_be_staged(const CuratorRequest& request) {
  const std::string_view mode = request.mode ? text::trim(*request.mode) : "";
  const bool stages = request.stage || mode == "stage";
  const bool only_reports = request.dry_run || mode == "dry_run" || mode == "dry-run";
  if (stages && only_reports) throw Refusal(422, "choose either dry_run or stage, not both");
  if (!mode.empty() && mode != "stage" && !only_reports)
    throw Refusal(422, fmt::format("unknown curator mode '{}'", mode));
  return stages;
}

json::Value propose(const Context& context, const Scope& project,
                    knowledge::CuratorReport report) {
  // Set before the report is rendered and serialized below, as it is no longer a mere dry run.
  report.dry_run = false;
  // The path holds the UTC date, so reports staged on the same day name the same page. The
  // rendered page, summary and findings are taken from the report here, while it is still whole.
  const wiki::Proposed proposed = wiki::propose(
      context.wiki,
      {.scope = project,
       .provider = "curator",
       .summary = report.summary,
       .config = {{"mode", "stage"}, {"curator", true}, {"params", record::to_json(report.params)}},
       .actor = context.caller.actor,
       .proposals = {
           {.path = fmt::format("notes/curator-{}.md", utc_date(now_micros())),
            .kind = "curator_report",
            .title = "Curator Report",
            .confidence = 1,
            .rationale =
                "Rule-based curator report only; approval writes the report page and performs "
                "no maintenance actions.",
            .evidence = {{"summary", report.summary},
                         {"findings", record::to_json(report.findings)}},
            .body = knowledge::markdown_of(report)}}});
  // The report is moved only now, after its last use for the proposal.
  return record::to_json(StagedReport<knowledge::CuratorReport>::of(proposed, std::move(report)));
}

}  // namespace

const record::Table& CuratorRequest::table() {
  using R = CuratorRequest;
  static const auto table =
      record::Table::of<R>("CuratorRequest", {
                                                 record::defaulted<&R::workspace>("workspace"),
                                                 record::defaulted<&R::project>("project"),
                                                 record::defaulted<&R::dry_run>("dry_run"),
                                                 record::defaulted<&R::stage>("stage"),
                                                 record::optional<&R::mode>("mode").left_out(),
                                             });
  return table;
}

json::Value curator(const CuratorRequest& request, const Context& context) {
  // Decided first, so a contradictory request is refused without reading the store.
  const bool stages = is_to_be_staged(request);
  const Scope scope = find_project(context, request.workspace, request.project).ids;
  knowledge::CuratorReport report = context.store.read([&](db::Connection& db) {
    return knowledge::curate(db, projects::require(db, scope),
                               context.config.decay.breadth_weight);
  });
  return stages ? propose(context, scope, std::move(report)) : record::to_json(report);
}

}  // namespace orvane::admin
