// From the user's settings to an embedder.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "base/process_env.h"
#include "core/sanitize.h"
#include "core/settings.h"
#include "llm/embedder.h"
#include "llm/provider_config.h"

namespace orvane::llm {

enum class EmbedderKind { openai, voyage, google, openai_compat, local, copilot };
const record::Names& names_of(EmbedderKind);

struct EmbedderConfig {
  EmbedderKind kind = EmbedderKind::local;
  std::string model;
  std::uint32_t dimension = 0;
  std::string base_url;
  std::string key;  // empty where none is needed
  std::string query_prefix;
  std::string document_prefix;
  std::filesystem::path models;  // the directory of those that run here
  // The user has chosen none, so nobody misses it.
  bool is_default = false;
  std::optional<std::filesystem::path> eval_cache;  // llm/eval_embedding_cache.h
  Sanitizer sanitizer{};                            // for what is sent to a service
  // For the provider's sign-in.
  std::optional<ProviderConfig> copilot;
};

// Nothing when the user wants none. Throws an LlmError for the first setting that can't work.
std::optional<EmbedderConfig> embedder_config(const Config& config, const ProcessEnv& env);

// Reads a local model whole. Throws an LlmError where its files are missing or damaged; fetch_model
// in llm/local_models.h brings them.
std::shared_ptr<Embedder> build_embedder(const EmbedderConfig& config);

}  // namespace orvane::llm
