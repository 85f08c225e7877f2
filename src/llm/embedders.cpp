/*
 * Turns the user's settings and environment into an EmbedderConfig, and that into an embedder.
 * embedder_config settles the provider first, because the defaults for model, dimension and key
 * hang on it, and then the model, because the dimension may hang on that. It stops at the first
 * setting that it refuses, so the order of its checks decides which message the user sees.
 * build_embedder takes the finished config, chooses between a model on this machine and a service,
 * and puts the benchmark cache around either when a directory is set for it.
 */
#include "llm/embedders.h"

#include <fmt/format.h>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "llm/embedding_service.h"
#include "llm/error.h"
#include "llm/eval_embedding_cache.h"
#include "llm/local_embeddings.h"
#include "llm/local_models.h"
#include "llm/providers.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_config{"orvane_cli::config"};
constexpr log::Target log_serve{"orvane_cli::commands::serve"};

[[noreturn]] void refuse(std::string text) {
  throw LlmError(LlmError::Kind::not_configured, std::move(text));
}

// Unset and blank come out alike, as an empty string, which embedder_config takes for "not
// chosen".
std::string trimmed(const std::optional<std::string>& setting) {
  return std::string(text::trim(setting.value_or("")));
}

// The switches over EmbedderKind have no default branch, so a compiler that warns of unhandled
// enumerators points to them when a kind is added. Here and in default_dimension, openai_compat
// leaves the switch to reach refuse, which doesn't return.
std::string default_model(EmbedderKind kind) {
  switch (kind) {
    case EmbedderKind::openai:
    case EmbedderKind::copilot:
      return "text-embedding-3-small";
    case EmbedderKind::voyage:
      return "voyage-3";
    case EmbedderKind::google:
      return "gemini-embedding-001";
    case EmbedderKind::local:
      return embedding_models().front().id;
    case EmbedderKind::openai_compat:
      break;
  }
  refuse(
      "ORVANE_EMBEDDING_MODEL must be set explicitly for openai-compat (no safe default for "
      "self-hosted engines)");
}

// Only openai and local look at the model. Any voyage model is taken to have 1024 numbers, for
// example, unless embedding_dim says otherwise.
std::uint32_t default_dimension(EmbedderKind kind, std::string_view model) {
  switch (kind) {
    case EmbedderKind::openai:
      return model == "text-embedding-3-large" ? 3072 : 1536;
    case EmbedderKind::copilot:
      return 1536;
    case EmbedderKind::voyage:
      return 1024;
    case EmbedderKind::google:
      return 768;
    case EmbedderKind::local:
      return embedding_model(model).dimension;
    case EmbedderKind::openai_compat:
      break;
  }
  refuse(
      "ORVANE_EMBEDDING_DIM must be set explicitly for openai-compat (self-hosted model dims "
      "vary)");
}

// openai, voyage and google can't go on without a key, and the exception names the variables that
// would supply it. openai_compat makes do with an empty one, since a self-hosted engine may want
// none. copilot gets an empty one too: its sign-in comes from the ProviderConfig that
// embedder_config adds.
std::string key_of(EmbedderKind kind, bool has_base_url, const ProcessEnv& env) {
  const auto needed = [](std::optional<std::string> key, const char* names) {
    if (!key) refuse(names);
    return *std::move(key);
  };
  switch (kind) {
    case EmbedderKind::openai:
      // The key for local models goes only where the user has sent us.
      if (has_base_url)
        return needed(env.first_text({"EMBEDDING_API_KEY", "OPENAI_API_KEY", "LLM_API_KEY"}),
                      "EMBEDDING_API_KEY, OPENAI_API_KEY or LLM_API_KEY required for "
                      "openai-compatible embeddings");
      return needed(env.first_text({"EMBEDDING_API_KEY", "OPENAI_API_KEY"}),
                    "EMBEDDING_API_KEY or OPENAI_API_KEY");
    case EmbedderKind::voyage:
      return needed(env.text("VOYAGE_API_KEY"), "VOYAGE_API_KEY");
    case EmbedderKind::google:
      return needed(env.first_text({"GEMINI_API_KEY", "GOOGLE_API_KEY"}),
                    "GEMINI_API_KEY or GOOGLE_API_KEY");
    case EmbedderKind::openai_compat:
      return env.first_text({"EMBEDDING_API_KEY", "LLM_API_KEY"}).value_or("");
    case EmbedderKind::local:
    case EmbedderKind::copilot:
      break;
  }
  return "";
}

// The model of an embedder that nobody has chosen may be meant for another provider.
std::string local_model(const std::string& name, bool is_default) {
  // Returns the id from the table of models, not the name as given: "multilingual-e5-small"
  // becomes "intfloat/multilingual-e5-small". An unknown name throws when the user has chosen
  // local, but falls through to the default when no provider is set.
  if (!is_default || find_embedding_model(name)) return embedding_model(name).id;
  const std::string& usual = embedding_models().front().id;
  log_config.warn(
      "embedding_model is not a local model and embedding_provider is unset; running the default "
      "local embedder with its default model. Set embedding_provider to the provider that serves "
      "this model, or remove embedding_model",
      {{"embedding_model", name}, {"model", usual}});
  return usual;
}

}  // namespace

// The argument only selects the overload. "gemini" and "openai_compat" are read as well, but the
// first name is the one written. Case matters: "OpenAI" is not found.
const record::Names& names_of(EmbedderKind) {
  using enum EmbedderKind;
  static const record::Names names("EmbedderKind",
                                   {
                                       {openai, "openai"},
                                       {voyage, "voyage"},
                                       {google, "google", {"gemini"}},
                                       {openai_compat, "openai-compat", {"openai_compat"}},
                                       {local, "local"},
                                       {copilot, "copilot"},
                                   });
  return names;
}

std::optional<EmbedderConfig> embedder_config(const Config& config, const ProcessEnv& env) {
  const std::string provider = trimmed(config.embedding_provider);
  // Comes before the other checks, so a wrong model or a missing key doesn't trouble a user who
  // has switched embeddings off.
  if (provider == "none" || provider == "off" || provider == "disabled") return std::nullopt;
  const auto kind = provider.empty() ? EmbedderKind::local : record::find<EmbedderKind>(provider);
  if (!kind)
    refuse(
        fmt::format("ORVANE_EMBEDDING_PROVIDER={} not one of "
                    "openai|voyage|google|gemini|openai-compat|local|copilot|none",
                    provider));
  EmbedderConfig result{.kind = *kind,
                        .model = trimmed(config.embedding_model),
                        .base_url = trimmed(config.embedding_base_url),
                        .models = config.data_dir / "models",
                        .is_default = provider.empty(),
                        .eval_cache = env.path("ORVANE_EVAL_EMBEDDING_CACHE_DIR")};
  // The default has to be in place before local_model resolves the name, and the resolved name
  // before default_dimension looks it up.
  if (result.model.empty()) result.model = default_model(*kind);
  if (*kind == EmbedderKind::local) result.model = local_model(result.model, result.is_default);
  // An unset optional doesn't equal 0, so this refuses just a zero that the user has written.
  if (config.embedding_dim == 0u) refuse("ORVANE_EMBEDDING_DIM must be greater than zero");
  result.dimension =
      config.embedding_dim ? *config.embedding_dim : default_dimension(*kind, result.model);
  result.key = key_of(*kind, !result.base_url.empty(), env);
  if (*kind == EmbedderKind::openai_compat && result.base_url.empty())
    refuse("ORVANE_EMBEDDING_BASE_URL required for openai-compat embeddings");
  // The prefixes are not trimmed, so the space at the end of "query: " survives. For other kinds
  // both stay empty, even when they are set.
  if (*kind == EmbedderKind::openai || *kind == EmbedderKind::openai_compat) {
    result.query_prefix = config.embedding_query_prefix.value_or("");
    result.document_prefix = config.embedding_document_prefix.value_or("");
  }
  result.sanitizer = Sanitizer(config.sanitize.extra_patterns, config.sanitize.allowlist);
  if (*kind == EmbedderKind::copilot)
    result.copilot =
        provider_config(config, env, ProviderKind::copilot, result.model,
                        result.base_url.empty() ? std::nullopt : std::optional(result.base_url));
  return result;
}

std::shared_ptr<Embedder> build_embedder(const EmbedderConfig& config) {
  std::shared_ptr<Embedder> embedder;
  if (config.kind == EmbedderKind::local)
    embedder = std::make_shared<LocalEmbeddings>(config.models, embedding_model(config.model));
  else
    embedder = std::make_shared<EmbeddingService>(config);
  // The cache is an Embedder itself and shares ownership of the one inside, so callers need not
  // know which they hold.
  if (!config.eval_cache) return embedder;
  log_serve.info("benchmark document-embedding cache enabled (eval harness only)",
                 {{"root", config.eval_cache->string()}});
  return std::make_shared<EvalEmbeddingCache>(std::move(embedder), *config.eval_cache);
}

}  // namespace orvane::llm
