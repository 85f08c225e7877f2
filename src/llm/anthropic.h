// The providers `anthropic` and `anthropic-oauth`: the Messages API.
#pragma once

#include "base/http_client.h"
#include "llm/api_key.h"
#include "llm/model.h"
#include "llm/provider_config.h"
#include "llm/spare_members.h"

namespace orvane::llm {

class Anthropic : public Model {
 public:
  // An account's token takes the place of a key with `anthropic-oauth`.
  explicit Anthropic(ProviderConfig config);

  std::string_view name() const override { return record::name(config_.kind); }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  // The answer comes as the call of a tool with the schema as its input.
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  struct Answer;
  Answer ask(const Request& request, const json::Value& schema, const Call& call);

  const ProviderConfig config_;
  const Url url_;
  ApiKey key_;
  SpareMembers spare_members_;
  http::Client http_;
};

}  // namespace orvane::llm
