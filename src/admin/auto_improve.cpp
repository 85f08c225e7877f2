/*
 * Runs a review of one session to learn from it, and reports on how such reviews have gone. A
 * review takes the caller's limits, puts the server's own values over those that callers may not
 * choose, and hands both to the improver, whose errors become HTTP statuses. The report is
 * computed in one read of the store; it is returned as it is or, when asked, also proposed as a
 * wiki page. The request's table is derived from the settings' table, so the two stay in step.
 */
#include "admin/auto_improve.h"

#include <algorithm>
#include <fmt/format.h>

#include "llm/error.h"
#include "wiki/proposal_pages.h"

namespace orvane::admin {
namespace {

using knowledge::ImprovementReport;
using knowledge::ImprovementStatistics;
using knowledge::Learner;
using knowledge::ReviewError;

void refuse_former_fields(const AutoImproveRequest& request) {
  // What counts here and below is that a field was sent, not its value: a dry_run of false is
  // refused as well.
  if (request.former_eval)
    throw Refusal(
        422,
        "auto-improve eval request field was removed; configure [auto_improve.eval] on the server");
  if (request.dry_run || request.stage || request.mode)
    throw Refusal(422,
                  "auto-improve dry_run/stage/mode request fields were removed; set "
                  "[auto_improve].require_approval = true for manual review");
}

// What may be changed, and what has to be passed, is up to the server alone.
AutoImproveSettings limits_of(const AutoImproveRequest& request, const AutoImproveSettings& own) {
  // The request derives from the settings, so this copies just that part of it. The assignments
  // after it overwrite whatever the caller sent for these three.
  AutoImproveSettings limits = request;
  limits.eval = own.eval;
  limits.patchable_page_prefixes = own.patchable_page_prefixes;
  limits.include_global_titles = own.include_global_titles;
  return limits;
}

}  // namespace

ImprovementReport auto_improve(const AutoImproveRequest& request, const Context& context) {
  // Comes before the project lookup, so a client that still sends the old fields is told so
  // whatever project it names.
  refuse_former_fields(request);
  const Scope project = find_project(context, request.workspace, request.project).ids;
  // The improver may be absent altogether, so the pointer is tested before it is asked.
  if (!context.improver || !context.improver->can_learn())
    throw Refusal(503, "LLM provider not configured on server");
  // Takes the request's gone along with the caller, so the learner is tied to this request and not
  // only to the person.
  const auto learner = Learner::asked_by(context.caller, context.auth.distinguishes_operators(),
                                         context.request.gone);
  try {
    return context.improver->learn_from(project, request.session_id,
                                        limits_of(request, context.config.auto_improve), learner);
  } catch (const ReviewError& error) {
    // Only a missing session is a 404; the other kinds of review error mean that the request was
    // understood but cannot be carried out.
    throw Refusal(error.kind() == ReviewError::Kind::session_not_found ? 404 : 422, error.what());
  } catch (const LlmError& error) {
    // The failure lies with the model's provider behind this server, hence 502 and not 500.
    throw Refusal(502, error.what());
  }
}

json::Value auto_improve_report(const ReportRequest& request, const Context& context) {
  const ResolvedScope project = find_project(context, request.workspace, request.project);
  // 0 becomes 1 and 500 becomes 100. The staged page records this number as top_limit, not the one
  // that was asked for.
  const std::uint64_t most = std::clamp<std::uint64_t>(request.limit, 1, 100);
  // Taken once, so that the statistics and the path of the staged page carry the same moment. In
  // microseconds, it also keeps the paths of successive reports apart.
  const Micros now = now_micros();
  ImprovementStatistics report = context.store.read([&](db::Connection& db) {
    return ImprovementStatistics::of(db, project, request.since_days, most, now);
  });
  // Up to here nothing has been written, so a plain report leaves the wiki alone.
  if (!request.stage) return record::to_json(report);

  const json::Object params = {{"since_days", request.since_days}, {"top_limit", most}};
  // The summary, the findings and the markdown are all taken from the report in this statement. It
  // has to stay ahead of the return, which moves the report away.
  const wiki::Proposed proposed = wiki::propose(
      context.wiki,
      {.scope = project.ids,
       .summary = "Auto-improve telemetry report: " + report.summary,
       .config = {{"mode", "stage"}, {"auto_improve_report", true}, {"params", params}},
       .actor = context.caller.actor,
       .proposals = {{.path = fmt::format("notes/auto-improve-report-{}.md", now),
                      .kind = "auto_improve_report",
                      .title = "Auto-improve Telemetry Report",
                      .confidence = 1,
                      .rationale =
                          "Telemetry report only; approval writes the report page and performs no "
                          "learning-memory changes.",
                      .evidence = {{"summary", report.summary},
                                   {"findings", record::to_json(report.findings)},
                                   {"params", params}},
                      .body = report.markdown()}}});
  return record::to_json(StagedReport<ImprovementStatistics>::of(proposed, std::move(report)));
}

// --- Records -------------------------------------------------------------------------------------

const record::Table& AutoImproveRequest::table() {
  using record::defaulted;
  using record::optional;
  using R = AutoImproveRequest;
  // The lambda runs once, when the table is first asked for.
  static const auto table = [] {
    std::vector<record::Field> fields = {
        defaulted<&R::workspace>("workspace"),
        defaulted<&R::project>("project"),
        record::required<&R::session_id>("session_id"),
    };
    // The limits of a single review; the others are the server's.
    constexpr std::string_view others[] = {"scheduler",        "eval",
                                           "require_approval", "require_approval_prefixes",
                                           "on_session_end",   "include_global_titles"};
    // A setting added to AutoImproveSettings can be sent by callers from then on, unless its name
    // joins the list above. patchable_page_prefixes is not in that list, but limits_of replaces
    // whatever was sent for it.
    for (const record::Field& limit : AutoImproveSettings::table().fields())
      if (std::ranges::count(others, limit.name) == 0) fields.push_back(limit);
    // The name "eval" is free for this field only because the loop has skipped the setting that
    // bears it. The former fields are read so that refuse_former_fields can see them.
    fields.push_back(optional<&R::former_eval>("eval").left_out());
    fields.push_back(optional<&R::dry_run>("dry_run").left_out());
    fields.push_back(optional<&R::stage>("stage").left_out());
    fields.push_back(optional<&R::mode>("mode").left_out());
    return record::Table::of<R>("AutoImproveRequest", std::move(fields));
  }();
  return table;
}

const record::Table& ReportRequest::table() {
  using record::defaulted;
  using R = ReportRequest;
  static const auto table = record::Table::of<R>("AutoImproveTelemetryReportRequest",
                                                 {
                                                     defaulted<&R::workspace>("workspace"),
                                                     defaulted<&R::project>("project"),
                                                     defaulted<&R::since_days>("since_days"),
                                                     defaulted<&R::limit>("limit").count(),
                                                     defaulted<&R::stage>("stage"),
                                                 });
  return table;
}

}  // namespace orvane::admin
