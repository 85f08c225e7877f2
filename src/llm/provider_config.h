// What a provider is built from. llm/providers.h makes it from the user's settings.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/http.h"
#include "base/process_env.h"
#include "core/settings/llm.h"

namespace orvane::llm {

enum class ProviderKind {
  anthropic,
  anthropic_oauth,
  openai,
  gemini,
  vertex,
  openai_compat,
  openai_oauth,
  codex,
  copilot,
  opencode,
  cursor,
};
const record::Names& names_of(ProviderKind);

// All of them, as messages list them.
constexpr std::string_view provider_names =
    "anthropic|openai|gemini|vertex|openai-compat|openai-oauth|codex|copilot|anthropic-oauth|"
    "opencode|cursor";

struct ProviderConfig {
  ProviderKind kind = ProviderKind::openai_compat;
  std::string model;
  std::optional<std::string> base_url;
  // A key that the user chose for this provider, or the usual variable of its kind. Providers with
  // a sign-in of their own look for that in `env` and `data_dir`, unless `has_own_key` says that
  // this key takes its place.
  std::optional<std::string> key;
  std::string key_variable;  // where it comes from, or would
  bool has_own_key = false;
  std::optional<std::filesystem::path> key_file;
  http::Headers headers;  // extra ones for each request

  std::chrono::seconds timeout{300};
  std::optional<ReasoningEffort> reasoning_effort;
  bool request_metadata_headers = false;
  bool compat_strict = true;
  bool compat_disable_thinking = false;
  std::optional<bool> compat_stream;

  ProcessEnv env{};
  std::filesystem::path data_dir;
};

}  // namespace orvane::llm
