// The models that a server asks, from its user's settings.
#pragma once

#include <memory>
#include <optional>

#include "base/digest.h"
#include "base/process_env.h"
#include "core/settings.h"
#include "llm/chains.h"
#include "llm/embedders.h"
#include "llm/reranking.h"

namespace orvane::cli {

struct ServerModels {
  std::unique_ptr<llm::Chains> chains;
  std::unique_ptr<llm::Reranking> reranking;  // or null
  std::optional<llm::EmbedderConfig> embedder;
  digest::Sha256 consolidation_route{};  // changes with what that model's calls depend on
};

// Throws for settings that can't work. `workers` are the threads that handle requests.
ServerModels build_server_models(const Config& config, const ProcessEnv& env, std::size_t workers);

}  // namespace orvane::cli
