#include "cli/commands/auto_improve.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "admin/auto_improve.h"
#include "cli/commands/proposal_lines.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

using knowledge::ImprovementReport;
using knowledge::ImprovementStatistics;

// --- A review ------------------------------------------------------------------------------------

struct AutoImproveArgs {
  Uuid session_id;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::uint64_t> min_observations;
  std::optional<std::uint64_t> min_session_duration_secs;
  std::optional<float> min_confidence;
  std::optional<std::uint64_t> max_input_tokens;
  std::optional<std::uint64_t> max_proposals;
  bool include_raw_fallback = false;
  bool json = false;
};

admin::AutoImproveRequest request_for(const AutoImproveArgs& args, const CommandScope& scope,
                                      const AutoImproveSettings& settings) {
  admin::AutoImproveRequest request{settings};
  request.workspace = scope.workspace;
  request.project = scope.key;
  request.session_id = args.session_id;
  request.min_observations = args.min_observations.value_or(settings.min_observations);
  request.min_session_duration_secs =
      args.min_session_duration_secs.value_or(settings.min_session_duration_secs);
  request.min_confidence = args.min_confidence.value_or(settings.min_confidence);
  request.max_input_tokens = args.max_input_tokens.value_or(settings.max_input_tokens);
  request.max_proposals_per_run = args.max_proposals.value_or(settings.max_proposals_per_run);
  request.include_raw_fallback |= args.include_raw_fallback;
  return request;
}

std::string text_of(const ImprovementReport& report, const Localizer& localizer) {
  const auto line = [&](std::string_view id, const fluent::Arguments& values) {
    return terminal_safe_line(localizer.text(id, values)) + "\n";
  };
  if (report.proposals.empty()) return skipped_lines(report.skipped);
  std::string text =
      line(report.approval_required ? "cli-auto-improve-staged-auto-improve-run-for-manual-approval"
                                    : "cli-auto-improve-auto-approved-auto-improve-run",
           {{"value0", report.run_id}}) +
      line("cli-auto-improve-approval-policy", {{"value0", report.approval_policy}});
  for (const knowledge::ProposalOutcome& proposal : report.proposals) {
    if (proposal.page_id)
      text += line(
          "cli-auto-improve-page",
          {{"value0", proposal.id}, {"value1", proposal.status}, {"value2", *proposal.page_id}});
    else
      text += terminal_safe_line(fmt::format("  - {} [{}] ({})", proposal.id, proposal.status,
                                             proposal.sidecar_path)) +
              "\n";
  }
  return text + skipped_lines(report.skipped);
}

int run(const AutoImproveArgs& args, Invocation& invocation) {
  constexpr auto patience = std::chrono::hours(1);  // for the model
  ServerClient server = client_for_checkout(invocation, patience);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  const auto report = about_project(scope, invocation, [&] {
    return server.post_json<ImprovementReport>(
        "/admin/auto-improve", request_for(args, scope, invocation.config.auto_improve));
  });
  if (args.json) {
    invocation.print_json(record::to_json(report));
    return 0;
  }
  write_stdout(text_of(report, invocation.localizer));
  if (report.proposals.empty())
    invocation.note(
        "cli-auto-improve-nothing",
        {{"why", fmt::format("{}", fmt::join(report.warnings.empty() ? std::vector{report.summary}
                                                                     : report.warnings,
                                             "; "))}});
  return 0;
}

// --- The report ----------------------------------------------------------------------------------

struct ReportArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint32_t days = 30;
  std::uint64_t limit = 10;
  bool stage = false;
  bool json = false;
};

std::string text_of(const ImprovementStatistics& report, const std::string& project,
                    const Localizer& localizer) {
  constexpr std::size_t most = 10;
  const auto line = [&](std::string_view id, const fluent::Arguments& values = {}) {
    return localizer.text(id, values) + "\n";
  };
  const auto percent = [](double rate) { return fmt::format("{:.1f}", rate * 100); };
  const knowledge::DecisionRates& rates = report.terminal_rates;
  std::string text =
      line("cli-auto-improve-report-auto-improve-telemetry-for-project", {{"value0", project}}) +
      line("cli-auto-improve-report-summary", {{"value0", terminal_safe_text(report.summary)}}) +
      line("cli-auto-improve-report-terminal-denominator",
           {{"value0", fmt::to_string(rates.denominator)}}) +
      line("cli-auto-improve-report-rates-approved-1-rejected-1-conflict-1-failed-1",
           {{"value0", percent(rates.approved_rate)},
            {"value1", percent(rates.rejected_rate)},
            {"value2", percent(rates.conflict_rate)},
            {"value3", percent(rates.failed_rate)}}) +
      line("cli-auto-improve-report-runs-with-learning-proposals",
           {{"value0", fmt::to_string(report.aggregate.run_count)},
            {"value1", fmt::to_string(report.aggregate.runs_with_learning_proposals)}});
  const auto& targets = report.aggregate.top_targets;
  if (!targets.empty()) text += line("cli-auto-improve-report-top-targets");
  for (std::size_t i = 0; i < std::min(most, targets.size()); ++i)
    text += fmt::format("  - {}: {}\n", terminal_safe_line(targets[i].key), targets[i].count);
  return text + finding_lines(report.findings, localizer);
}

std::string text_of(const admin::StagedReport<ImprovementStatistics>& staged,
                    const std::string& project, const Localizer&) {
  const auto list = [](const std::vector<std::string>& texts) {
    return terminal_safe_line(fmt::format("{}", fmt::join(texts, ", ")));
  };
  return fmt::format(
      "\nStaged auto-improve telemetry report for {}\n\nRun: {}\nProposals: {}\nSidecars: "
      "{}\nSummary: {}\n{}",
      project, terminal_safe_line(staged.run_id), list(staged.proposal_ids),
      list(staged.sidecar_paths), terminal_safe_text(staged.report.summary),
      skipped_lines(staged.skipped));
}

template <class Answer>
int report(const ReportArgs& args, const CommandScope& scope, ServerClient& server,
           const Invocation& invocation) {
  const auto answer = about_project(scope, invocation, [&] {
    return server.post_json<Answer>(
        "/admin/auto-improve/report",
        admin::ReportRequest{scope.workspace, scope.key, args.days, args.limit, args.stage});
  });
  if (!args.json) {
    write_stdout(text_of(answer, scope.project, invocation.localizer));
    write_stdout(invocation.localizer.text("cli-auto-improve-report-machine-readable") + "\n");
  }
  invocation.print_json(record::to_json(answer));
  return 0;
}

int run(const ReportArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  return args.stage
             ? report<admin::StagedReport<ImprovementStatistics>>(args, scope, server, invocation)
             : report<ImprovementStatistics>(args, scope, server, invocation);
}

}  // namespace

Command auto_improve_command() {
  using A = AutoImproveArgs;
  return Command::of<A>("auto-improve", run,
                        {
                            option<&A::session_id>("session_id").required(),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            option<&A::min_observations>("min_observations"),
                            option<&A::min_session_duration_secs>("min_session_duration_secs"),
                            option<&A::min_confidence>("min_confidence"),
                            option<&A::max_input_tokens>("max_input_tokens"),
                            option<&A::max_proposals>("max_proposals"),
                            flag<&A::include_raw_fallback>("include_raw_fallback"),
                            flag<&A::json>("json"),
                        });
}

Command auto_improve_report_command() {
  using A = ReportArgs;
  return Command::of<A>("auto-improve-report", run,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            option<&A::days>("days"),
                            option<&A::limit>("limit"),
                            flag<&A::stage>("stage"),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli
