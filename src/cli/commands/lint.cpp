/*
 * Has the server lint a project and prints the report as JSON. For a chosen checkout of a project
 * that isn't new, it first fetches the pages that describe sources, compares them with the
 * checkout on this machine, and sends the differences along in the request. While the request
 * runs, a second thread may tell the user that the model is slow.
 */
#include "base/pause.h"
#include "cli/commands/lint.h"

#include <thread>

#include "admin/lint.h"
#include "base/error.h"
#include "cli/commands/repository_choice.h"
#include "cli/server/client.h"
#include "wiki/checkout_diff.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct LintArgs : RepositoryArgs {
  bool dry_run = false;
  bool no_llm = false;
};

// Only this side sees the checkout. A lint without it is better than none.
std::optional<std::vector<SourceDrift>> drift_in(const std::filesystem::path& checkout,
                                                 ServerClient& server, const CommandScope& scope,
                                                 const Invocation& invocation) {
  const auto pages = [&]() -> std::vector<DescribingPage> {
    try {
      return fetch_describing_pages(server, scope, invocation);
    } catch (const std::exception& error) {
      // Only an unknown route counts as "no pages". Every other failure leaves this function,
      // because the fetch stands outside the try block below, which forgives an unreadable
      // checkout.
      if (!is_unknown_route(error)) throw;
      return {};
    }
  }();
  try {
    std::vector<SourceDrift> drift = checkout_diff::drift(checkout, pages);
    // The request has an upper limit for drift. With three entries too many, the last three are
    // dropped and the lint still runs.
    if (drift.size() > admin::LintRequest::most_drift) drift.resize(admin::LintRequest::most_drift);
    return drift;
  } catch (const std::exception& error) {
    invocation.note("cli-lint-unreadable-checkout", {{"error", describe(error)}});
    return std::nullopt;
  }
}

// Says after a while why there is no answer yet.
std::jthread note_slow_model(const Invocation& invocation) {
  // The thread keeps a reference to `invocation`, which therefore has to outlive the returned
  // jthread.
  return std::jthread([&](const std::stop_token& stop) {
    if (pause_for(5s, stop)) invocation.note("cli-lint-slow-model");
  });
}

int run(const LintArgs& args, Invocation& invocation) {
  refuse_blank(args.workspace, "--workspace");
  refuse_blank(args.project, "--project");
  const auto checkout = chosen_repository(args, invocation);
  // A model takes its time, and may be asked again.
  ServerClient server = client_for_checkout(invocation, 30min, args.repo);
  const CommandScope scope =
      command_scope(invocation, server, args.workspace, args.project, args.repo);
  admin::LintRequest request{.workspace = scope.workspace,
                             .project = scope.key,
                             .dry_run = args.dry_run,
                             .no_llm = args.no_llm};
  if (checkout && !scope.is_new)
    request.code_stale = drift_in(*checkout, server, scope, invocation);
  const auto report = about_project(scope, invocation, [&] {
    // With `--no-llm` this is an empty jthread, so no note can appear. Otherwise it lives as long
    // as the request: its destructor asks the thread to stop and joins it, also when the request
    // throws.
    const std::jthread note = args.no_llm ? std::jthread() : note_slow_model(invocation);
    return server.post_json<knowledge::LintReport>("/admin/lint", request);
  });
  invocation.print_json(record::to_json(report));
  return 0;
}

}  // namespace

Command lint_command() {
  using A = LintArgs;
  return Command::of<A>("lint", run,
                        {
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::no_llm>("no_llm"),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            option<&A::repo>("repo"),
                        });
}

}  // namespace orvane::cli
