// The provider `copilot`: the models of a GitHub Copilot subscription.
#pragma once

#include <mutex>
#include <optional>

#include "base/http_client.h"
#include "llm/copilot_access.h"
#include "llm/model.h"
#include "llm/openai_chat.h"
#include "llm/provider_config.h"
#include "llm/responses.h"
#include "llm/spare_members.h"

namespace orvane::llm {

class Copilot : public Model {
 public:
  explicit Copilot(ProviderConfig config);

  std::string_view name() const override { return "copilot"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  // Some models are only there for the protocol "Responses".
  bool needs_responses(const std::stop_token& stop);
  http::Client::Response post(std::string_view path, const json::Object& body, const Call& call);
  ChatAnswer chat(const Request& request, const json::Value& schema, const Call& call);
  responses::Answer respond(const Request& request, const json::Value& schema, const Call& call);

  const ProviderConfig config_;
  CopilotAccess access_;
  SpareMembers spare_members_;
  std::timed_mutex lock_;  // held while the service is asked
  std::optional<bool> needs_responses_;
  http::Client http_;
};

}  // namespace orvane::llm
