// From the user's settings to models that can be asked. A new provider is a file of its own and a
// row in the table in providers.cpp.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/process_env.h"
#include "core/settings.h"
#include "llm/chains.h"
#include "llm/provider_config.h"

namespace orvane::llm {

// All that the configuration names. Throws an LlmError for the first setting that can't work. A key
// that is missing is no reason: the calls fail that need it, and say which.
Models build_models(const Config& config, const ProcessEnv& env);

// One provider by itself, with the settings that all share. Without a model it gets the kind's
// usual one.
ProviderConfig provider_config(const Config& config, const ProcessEnv& env, ProviderKind kind,
                               const std::optional<std::string>& model,
                               const std::optional<std::string>& base_url);
// The address that the user has chosen for the global provider.
std::optional<std::string> global_base_url(const Config& config, const ProcessEnv& env,
                                           ProviderKind kind);

std::shared_ptr<Model> build_model(ProviderConfig config);

}  // namespace orvane::llm
