/*
 * Plans, and unless it is a dry run carries out, the first pages of a project from the sources a
 * caller sends. The plan is made first and needs no scope, so the refusals for empty input and a
 * missing model, and the dry run, all come before anything is resolved in the store. A real run
 * then resolves the project for writing, refreshes the wiki if the project had an earlier name,
 * and gives plan, scope and budget to the bootstrapper. Failures of that run become refusals with
 * a status of their own.
 */
#include "admin/bootstrap.h"

#include <fmt/format.h>

#include "knowledge/bootstrap/bootstrap.h"
#include "knowledge/error.h"

namespace orvane::admin {
namespace {

// Picks a hint by the kind of failure: an answer cut off or a prompt too long is tested first,
// then a detail text ending in "timed out". For other errors the hint stays empty, and only the
// error and the word on --resume remain.
std::string advice_on(const LlmError& error) {
  std::string_view advice;
  if (error.kind() == LlmError::Kind::truncated_response || knowledge::is_too_long(error))
    advice = "; a lower --chunk-input-tokens asks the model for less at once";
  else if (error.detail().ends_with("timed out"))
    advice = "; a slow model needs a higher llm_timeout_secs in the server's config.toml";
  return fmt::format("{}{}; with --resume the next run goes on behind the last answer",
                     error.what(), advice);
}

}  // namespace

knowledge::BootstrapOutcome bootstrap(const BootstrapRequest& request, const Context& context) {
  knowledge::Bootstrapper& bootstrapper = *context.bootstrapper;
  const knowledge::BootstrapBudget budget{request.max_input_tokens, request.chunk_input_tokens};
  knowledge::BootstrapPlan plan = bootstrapper.plan(request.sources, budget);
  // A caller that gave nothing up may leave the count out: 12 sources sent without it count as 12
  // collected, while with sources_collected at 15 the outcome can tell that 3 never arrived.
  const std::uint64_t collected = request.sources_collected.value_or(request.sources.size());
  if (plan.sources.empty())
    throw Refusal(422, "no input sources selected; remove at least one --exclude-* flag");
  // Comes before the model check, so a dry run also works on a server without a model.
  if (request.dry_run) {
    knowledge::BootstrapOutcome outcome = plan.outcome(collected);
    outcome.rationale = "(dry-run; LLM not invoked)";
    outcome.dry_run = true;
    return outcome;
  }
  if (!bootstrapper.has_model())
    throw Refusal(503,
                  "LLM provider not configured on server: set llm_provider in its config.toml and "
                  "restart it");

  // Done in its own write, which has ended before the wiki is refreshed or the model is asked.
  const ResolvedScope scope = context.store.write("resolve_scope", [&](db::Connection& db) {
    return scope::for_writing(db, {request.workspace, request.project, scope::Beginning::in(request.directory)},
                              {.is_unrestricted = true}, {.may_be_anothers = true},
                              context.store.new_projects());
  });
  const auto warning =
      scope.earlier_name ? context.wiki.refresh_renamed_scope(scope.ids) : std::nullopt;
  try {
    // The plan is moved in here, so nothing below may read it. The budget is the same one the plan
    // was made with.
    knowledge::BootstrapOutcome outcome = bootstrapper.run({.project = scope.ids,
                                                              .workspace_name = scope.workspace,
                                                              .project_name = scope.project,
                                                              .caller = context.caller,
                                                              .plan = std::move(plan),
                                                              .budget = budget,
                                                              .collected = collected,
                                                              .is_forced = request.force,
                                                              .goes_on = request.resume,
                                                              .gone = context.request.gone});
    // A warning from the run itself wins; the one from the rename is kept only where it would
    // displace nothing.
    if (!outcome.manifest_warning) outcome.manifest_warning = warning;
    return outcome;
  } catch (const knowledge::AlreadyBootstrapped& error) {
    throw Refusal(422, error.what());
  } catch (const LlmError& error) {
    // 502 marks a failure of the model behind the server, apart from 503 for a run that was
    // stopped.
    throw Refusal(502, advice_on(error));
  } catch (const llm::Stopped&) {
    throw Refusal(503,
                  "the bootstrap was stopped; with --resume the next run goes on behind the "
                  "last answer");
  }
}

const record::Table& BootstrapRequest::table() {
  using R = BootstrapRequest;
  static const auto table = record::Table::of<R>(
      "BootstrapRequest", {
                              record::required<&R::workspace>("workspace"),
                              record::required<&R::project>("project"),
                              record::optional<&R::directory>("directory").left_out(),
                              record::required<&R::sources>("sources"),
                              record::optional<&R::sources_collected>("sources_collected"),
                              record::defaulted<&R::max_input_tokens>("max_input_tokens"),
                              record::defaulted<&R::chunk_input_tokens>("chunk_input_tokens"),
                              record::defaulted<&R::dry_run>("dry_run"),
                              record::defaulted<&R::force>("force"),
                              record::defaulted<&R::resume>("resume"),
                          });
  return table;
}

}  // namespace orvane::admin
