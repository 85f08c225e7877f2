// The providers `gemini` and `vertex`: the same models and protocol, behind a key or behind a
// Google Cloud account.
#pragma once

#include "base/http_client.h"
#include "llm/api_key.h"
#include "llm/google_login.h"
#include "llm/model.h"
#include "llm/provider_config.h"
#include "llm/spare_members.h"

namespace orvane::llm {

class Gemini : public Model {
 public:
  // Throws an LlmError for settings that can't work.
  explicit Gemini(ProviderConfig config);

  std::string_view name() const override { return record::name(config_.kind); }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  struct Answer;
  Answer ask(const Request& request, const json::Value& schema, const Call& call);
  Url url(const std::stop_token& stop);
  std::string project(const std::stop_token& stop);

  const ProviderConfig config_;
  const std::string location_;  // of `vertex`
  const std::string base_url_;
  ApiKey key_;
  GoogleLogin login_;
  SpareMembers spare_members_;
  http::Client http_;
};

}  // namespace orvane::llm
