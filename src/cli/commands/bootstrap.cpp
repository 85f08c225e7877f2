#include "cli/commands/bootstrap.h"

#include <chrono>
#include <fmt/format.h>

#include "admin/bootstrap.h"
#include "base/log.h"
#include "base/time.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/repository_sources.h"
#include "cli/server/command_scope.h"
#include "cli/settings/capture_mode.h"
#include "core/project_names.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using knowledge::BootstrapOutcome;
using knowledge::BootstrapPlan;
using knowledge::SourceKind;

constexpr log::Target log_bootstrap{"orvane_cli::commands::bootstrap"};

struct BootstrapArgs {
  std::optional<fs::path> repo_path;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint64_t max_input_tokens = 150'000;
  std::uint64_t chunk_input_tokens = 24'000;
  bool exclude_git = false;
  bool exclude_readme = false;
  bool exclude_docs = false;
  bool exclude_code = false;
  std::optional<std::string> since;
  bool dry_run = false;
  bool force = false;
  bool resume = false;

  knowledge::BootstrapBudget budget() const { return {max_input_tokens, chunk_input_tokens}; }
};

struct Checkout {
  fs::path root;
  bool has_git;
};

Checkout find_checkout(const BootstrapArgs& args, const Invocation& invocation) {
  std::error_code missing;
  if (args.repo_path) {
    if (!fs::is_directory(*args.repo_path, missing))
      throw std::runtime_error(invocation.localizer.text("cli-bootstrap-no-directory",
                                                         {{"path", args.repo_path->string()}}));
    return {*args.repo_path, fs::exists(*args.repo_path / ".git", missing)};
  }
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(invocation.localizer.text("cli-scope-no-directory"));
  const fs::path here = mounted_at(*directory, invocation.env);
  if (const auto repository = find_repository(here)) return {repository->root, true};
  log_bootstrap.info("no .git found at or above CWD; bootstrapping from non-git sources only",
                     {{"cwd", here.string()}});
  return {here, false};
}

RepositorySources collect(const BootstrapArgs& args, const Invocation& invocation) {
  const Checkout checkout = find_checkout(args, invocation);
  const std::string root = checkout.root.string();
  if (stored_capture_mode(invocation.config.data_dir) == CaptureMode::allowlist &&
      !marker_of_checkout(checkout.root, invocation.env))
    throw std::runtime_error(
        invocation.localizer.text("cli-bootstrap-needs-marker", {{"path", root}}));
  if (!checkout.has_git && !args.exclude_git)
    invocation.note("cli-bootstrap-no-git", {{"path", root}});
  SourceChoice choice{.git = checkout.has_git && !args.exclude_git,
                      .readme = !args.exclude_readme,
                      .docs = !args.exclude_docs,
                      .code = !args.exclude_code,
                      .most_bytes = knowledge::most_bytes(args.budget())};
  if (args.since) {
    choice.since = parse_since(*args.since, now_micros() / micros_per_second);
    if (!choice.since)
      throw std::runtime_error(
          invocation.localizer.text("cli-bootstrap-bad-since", {{"value", *args.since}}));
  }
  RepositorySources found = collect_sources(checkout.root, choice, invocation.env);
  if (found.stayed > 0) invocation.note("cli-bootstrap-stayed", {{"count", found.stayed}});
  return found;
}

// As far as this machine can tell: nobody is asked.
ProjectNames likely_project(const BootstrapArgs& args, const Invocation& invocation) {
  const fs::path directory = working_directory(invocation.env).value_or("/");
  ProjectNames names = project_of_checkout(directory, invocation.env)
                           .value_or(ProjectNames{std::string(project_names::default_workspace),
                                                  directory.filename().string()});
  return {args.workspace.value_or(names.workspace), args.project.value_or(names.project)};
}

// --- The report ----------------------------------------------------------------------------------

class Report {
 public:
  explicit Report(const Localizer& localizer) : localizer_(localizer) {}

  void say(std::string_view id, const fluent::Arguments& arguments = {}) {
    text_ += terminal_safe_text(localizer_.text(id, arguments)) + "\n";
  }
  void count(std::string_view id, std::uint64_t count) {
    if (count > 0) say(id, {{"count", count}});
  }
  void list(std::string_view item) { text_ += fmt::format("  - {}\n", terminal_safe_line(item)); }
  const std::string& text() const { return text_; }

 private:
  const Localizer& localizer_;
  std::string text_;
};

// Commits are too many; these are what people want to keep an eye on.
void list_files(Report& report, const BootstrapPlan& plan) {
  constexpr std::size_t most = 40;
  std::size_t count = 0;
  for (auto source = plan.sources.rbegin(); source != plan.sources.rend(); ++source) {
    if (source->kind == SourceKind::git_commit) continue;
    if (count == 0) report.say("cli-bootstrap-files");
    if (++count <= most) report.list(source->label);
  }
  if (count > most) report.say("cli-bootstrap-more-files", {{"count", count - most}});
}

void print_report(const BootstrapOutcome& outcome, const BootstrapPlan& plan,
                  const ProjectNames& project, const Invocation& invocation) {
  if (outcome.manifest_warning)
    invocation.note("cli-server-warning", {{"warning", *outcome.manifest_warning}});
  Report report(invocation.localizer);
  report.say(outcome.dry_run ? "cli-bootstrap-planned" : "cli-bootstrap-done",
             {{"workspace", project.workspace}, {"project", project.project}});
  const knowledge::SourceCounts& counts = outcome.sources_by_kind;
  report.say("cli-bootstrap-sources");
  report.count("cli-bootstrap-commits", counts.git_commits);
  report.count("cli-bootstrap-readme", counts.readme);
  report.count("cli-bootstrap-docs", counts.doc_files);
  report.count("cli-bootstrap-headers", counts.module_headers);
  report.count("cli-bootstrap-rules", counts.project_rules);
  report.say("cli-bootstrap-tokens", {{"tokens", outcome.estimated_input_tokens}});
  report.count("cli-bootstrap-dropped", outcome.sources_dropped);
  report.count("cli-bootstrap-calls", outcome.llm_chunks);
  if (outcome.dry_run) {
    list_files(report, plan);
    report.say("cli-bootstrap-nothing-sent");
  } else {
    report.say("cli-bootstrap-pages", {{"count", outcome.pages_written.size()}});
    for (const std::string& path : outcome.pages_written) report.list(path);
    if (!outcome.rationale.empty())
      report.say("cli-bootstrap-rationale", {{"rationale", outcome.rationale}});
    report.say("cli-bootstrap-what-is-known");
  }
  write_stdout(fmt::format("{}\n--- machine-readable ---\n{}\n", report.text(),
                           json::write_pretty(record::to_json(outcome))));
}

// --- The command ---------------------------------------------------------------------------------

bool was_interrupted(const std::exception& error) {
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  return server_transport_failed(error) ||
         (refusal && refusal->status == 504);  // a proxy's patience
}

BootstrapOutcome ask_server(ServerClient& server, const admin::BootstrapRequest& request,
                            const Invocation& invocation) {
  try {
    return server.post_json<BootstrapOutcome>("/admin/bootstrap", request);
  } catch (const std::exception& error) {
    if (!was_interrupted(error)) throw;
    std::throw_with_nested(Context(invocation.localizer.text("cli-bootstrap-interrupted")));
  }
}

int run(const BootstrapArgs& args, Invocation& invocation) {
  refuse_blank(args.workspace, "--workspace");
  refuse_blank(args.project, "--project");
  // A model may think for minutes, many times.
  ServerClient server = client_for_checkout(invocation, 24h);
  RepositorySources found = collect(args, invocation);
  const SanitizeConfig& secrets = invocation.config.sanitize;
  const BootstrapPlan plan =
      knowledge::plan_bootstrap(std::move(found.sources), args.budget(),
                                  Sanitizer(secrets.extra_patterns, secrets.allowlist));
  if (plan.sources.empty())
    throw std::runtime_error(invocation.localizer.text("cli-bootstrap-no-sources"));
  BootstrapOutcome planned = plan.outcome(found.collected);
  if (args.dry_run) {
    planned.dry_run = true;
    planned.rationale = "(dry-run; LLM not invoked, no network round-trip)";
    print_report(planned, plan, likely_project(args, invocation), invocation);
    return 0;
  }

  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  invocation.note("cli-bootstrap-begins", {{"sources", planned.sources_sent},
                                           {"tokens", planned.estimated_input_tokens},
                                           {"calls", planned.llm_chunks},
                                           {"server", display_server_url(server.target())},
                                           {"workspace", scope.workspace},
                                           {"project", scope.project}});
  admin::BootstrapRequest request{.workspace = scope.workspace,
                                  .project = scope.key,
                                  .sources = plan.sources,
                                  .sources_collected = found.collected,
                                  .max_input_tokens = args.max_input_tokens,
                                  .chunk_input_tokens = args.chunk_input_tokens,
                                  .force = args.force,
                                  .resume = args.resume};
  if (scope.is_new) request.directory = scope.directory;
  print_report(ask_server(server, request, invocation), plan, scope, invocation);
  return 0;
}

}  // namespace

Command bootstrap_command() {
  using A = BootstrapArgs;
  return Command::of<A>("bootstrap", run,
                        {
                            option<&A::repo_path>("repo_path"),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            option<&A::max_input_tokens>("max_input_tokens"),
                            option<&A::chunk_input_tokens>("chunk_input_tokens"),
                            flag<&A::exclude_git>("exclude_git"),
                            flag<&A::exclude_readme>("exclude_readme"),
                            flag<&A::exclude_docs>("exclude_docs"),
                            flag<&A::exclude_code>("exclude_code"),
                            option<&A::since>("since"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::force>("force"),
                            flag<&A::resume>("resume"),
                        });
}

}  // namespace orvane::cli
