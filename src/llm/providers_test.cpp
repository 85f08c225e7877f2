/*
 * Builds models from JSON settings and a made-up environment and looks at the outcome: the words
 * of a refusal, whether a route has changed, and the names of the models and their candidates.
 * Nothing is asked of the models themselves, so the keys and hosts can be invented.
 */
#include "llm/providers.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

// Laid over a default Config, so a case names only the settings that it is about.
Config config_of(std::string_view json) {
  Config config;
  record::lay_over(config, json::parse(json), record::Source::json);
  return config;
}

TEST(ProvidersTest, RefuseSettingsWithTheirReason) {
  // Settings, and a part of the message expected for them. Some cases hold the order of the
  // checks: openai-compat without model and address is refused for the model, and only with a
  // model for the address.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"llm_provider":"gpt"})", "ORVANE_LLM_PROVIDER=gpt is not one of anthropic|"},
      {R"({"llm_provider":"openai-compat"})",
       "ORVANE_LLM_MODEL must be set explicitly for openai-compat"},
      {R"({"llm_provider":"openai-compat","llm_model":"m"})", "openai-compat needs the address"},
      {R"({"llm_provider":"anthropic","llm_base_url":"localhost"})",
       "the base URL must begin with http:// or https://"},
      {R"({"llm_provider":"openai","llm_headers":["","X-Team"]})",
       "ORVANE_LLM_HEADERS entry 2 is neither `Name: Value` nor `Name=Value`"},
      {R"({"llm_provider":"openai","llm_headers":["X-API-Key=a"]})",
       "x-api-key is set by orvane itself"},
      {R"({"llm_provider":"openai-compat","llm_model":"m","llm_base_url":"http://a","llm_headers":["X-Request-Id: a"]})",
       "must not set x-request-id: the openai-compat provider sends it itself"},
      {R"({"llm_provider":"openai","llm_fallbacks":[{"provider":"anthropic","model":"m"}]})",
       "llm_fallbacks[0] provider=anthropic requires api_key_env"},
      {R"({"llm":{"Lint":{"provider":"openai"}}})", "unknown LLM task llm.Lint"},
      {R"({"llm_base_url":"http://a","llm":{"lint":{"provider":"openai-compat","model":"m"}}})",
       "llm.lint needs a base_url of its own"},
      {R"({"llm":{"lint":{"provider":"openai","api_key_env":"house-key"}}})",
       "llm.lint.api_key_env=(not shown"},
      // A wrong setting is told before a missing variable.
      {R"({"llm":{"lint":{"provider":"openai","api_key_env":"NONE","fallbacks":[{"provider":"x","model":"m"}]}}})",
       "llm.lint.fallbacks[0].provider=x is not one of"},
      {R"({"llm":{"lint":{"provider":"openai","api_key_env":"NONE"}}})",
       "llm.lint.api_key_env=NONE is set but the environment variable is missing or empty"},
  };
  for (const auto& [settings, reason] : cases) {
    try {
      // The environment is empty, but a missing usual key only brings a warning. What is thrown
      // must therefore come from the settings or from a variable they name.
      build_models(config_of(settings), {});
      ADD_FAILURE() << settings;
    } catch (const std::exception& error) {
      // Only a part is looked for, as the message may say more before and after it.
      EXPECT_NE(describe(error).find(reason), std::string::npos) << describe(error);
    }
  }
}

TEST(ProvidersTest, RoutesTellWhetherModelAddressOrKeyAreOthers) {
  // Consolidation has no task of its own in these settings, so what comes back is the route of the
  // global provider.
  const auto route = [](std::string_view model, std::string_view url, std::string key) {
    const json::Object settings{
        {"llm_provider", "openai"}, {"llm_model", model}, {"llm_base_url", url}};
    return build_models(config_of(json::write(settings)), {{"OPENAI_API_KEY", std::move(key)}})
        .route(Workload::consolidation);
  };
  const auto one = route("m", "https://a.example", "k");
  // Case of the host, default port and final slash make no difference to the route.
  EXPECT_EQ(route("m", "https://A.example:443/", "k"), one);
  // Each of these changes one thing: the model, the address, then the key.
  EXPECT_NE(route("n", "https://a.example", "k"), one);
  EXPECT_NE(route("m", "https://b.example", "k"), one);
  EXPECT_NE(route("m", "https://a.example", "l"), one);
}

TEST(ProvidersTest, BuildWhatTheSettingsName) {
  // Also shows that spaces around a provider's name are dropped, and that `key` finds the variable
  // `KEY`: otherwise the fallback would be refused.
  const Models models = build_models(config_of(R"({
      "llm_provider": " anthropic ", "llm_fallbacks": [{"provider": "openai", "model": "f", "api_key_env": "key"}],
      "llm": {"query_answer": {"provider": "openai"}}})"),
                                     {{"KEY", "k"}});
  EXPECT_EQ(models.primary->model(), "claude-haiku-4-5");
  // Candidate 0 is the primary model, so the first fallback is at 1.
  EXPECT_EQ(models.primary->candidates().at(1).model, "f");
  // Built though OPENAI_API_KEY is not set, since the task names no variable of its own.
  EXPECT_EQ(models.tasks.at(Workload::query_answer)->name(), "openai");
  EXPECT_TRUE(models.tasks.at(Workload::query_answer)->candidates().empty());
  EXPECT_FALSE(build_models(config_of(R"({"llm_provider":" "})"), {}).primary);

  // The address of a local model is not where a maker's key goes.
  const ProcessEnv env{{"LLM_BASE_URL", "http://localhost:11434"}};
  // The Config is a default one, so only the environment can supply an address.
  EXPECT_FALSE(global_base_url({}, env, ProviderKind::openai));
  EXPECT_TRUE(global_base_url({}, env, ProviderKind::openai_compat));
}

}  // namespace
}  // namespace orvane::llm
