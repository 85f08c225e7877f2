/*
 * Builds from the settings what a server needs to ask models: the provider chains, the optional
 * reranking and the choice of embedder. The chains come first, because the reranker is built from
 * them and reports its failure to their recorder. Errors in the chains or the embedder end the
 * call, while an LlmError from the reranker only leaves reranking null.
 */
#include "cli/serve/models.h"

#include <algorithm>
#include <chrono>

#include "base/error.h"
#include "base/log.h"
#include "llm/providers.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

std::unique_ptr<llm::Reranking> build_reranking(const Config& config, const ProcessEnv& env,
                                                llm::Chains& models) {
  std::unique_ptr<llm::Reranker> reranker;
  try {
    reranker = llm::build_reranker(config, env, models);
  } catch (const LlmError& error) {
    // Searches find the same without one.
    log_serve.warn("memory_query does not rerank: " + error.detail());
    // The recorder keeps the failure beside the log line. The reranker is still null here, so the
    // function goes on to return null.
    models.recorder().record_rerank({.error = &error});
  }
  if (!reranker) return nullptr;
  log_serve.info("project/scopes memory_query reranking enabled",
                 {{"provider", reranker->name()},
                  {"model", reranker->model()},
                  {"timeout_secs", config.rerank_timeout_secs}});
  return std::make_unique<llm::Reranking>(std::move(reranker),
                                          std::chrono::seconds(config.rerank_timeout_secs),
                                          Sanitizer(config.sanitize.extra_patterns, config.sanitize.allowlist));
}

}  // namespace

ServerModels build_server_models(const Config& config, const ProcessEnv& env, std::size_t workers) {
  ServerModels models;
  in_context("building LLM provider chains from config", [&] {
    llm::Models built = llm::build_models(config, env);
    // The route and the missing key have to be read before `built` is moved into the chains below.
    models.consolidation_route = built.route(llm::Workload::consolidation);
    const std::string missing_key = built.missing_key;
    // People get at most half of the request threads, but at least one place: 8 workers give 4,
    // and 1 worker gives 0, which is raised to 1.
    models.chains = std::make_unique<llm::Chains>(
        std::move(built),
        llm::SchedulerLimits{.max_concurrent = config.llm_max_concurrent,
                             .max_background_per_project = config.llm_max_background_per_project,
                             .max_people = std::max<std::size_t>(workers / 2, 1)},
        Sanitizer(config.sanitize.extra_patterns, config.sanitize.allowlist));
    if (!missing_key.empty()) models.chains->recorder().expect_no_key(llm::Workload::unspecified, missing_key);
  });
  models.reranking = build_reranking(config, env, *models.chains);
  in_context("choosing the embedder from config",
             [&] { models.embedder = llm::embedder_config(config, env); });
  if (!models.embedder) log_serve.info("embeddings are off: searches go by words alone");
  if (const llm::Model* const model = models.chains->find(llm::Workload::unspecified))
    log_serve.info("language model configured",
                   {{"provider", model->name()}, {"model", model->model()}});
  return models;
}

}  // namespace orvane::cli
