// The provider `openai-oauth`: a ChatGPT account that the user has signed in with.
#pragma once

#include <cstdint>

#include "base/http_client.h"
#include "llm/codex_endpoint.h"
#include "llm/device_login.h"
#include "llm/model.h"
#include "llm/provider_config.h"
#include "llm/sign_ins.h"

namespace orvane::llm {

// The entry "openai" of the user's sign-ins.
struct OpenAiSignIn {
  static constexpr std::string_view name = "openai";

  std::string type = "oauth";
  std::string access;
  std::string refresh;
  std::uint64_t expires = 0;  // in milliseconds since the Unix epoch
  std::optional<std::string> account_id;
  std::optional<std::string> client_id;  // for which program the service has let the user in

  void take(const TokenAnswer& answer);
  static const record::Table& table();
};

// Which account a token of the service is for.
std::optional<std::string> account_in_token(std::string_view token);

// Throws an LlmError, or NotAuthorized.
OpenAiSignIn log_in_to_openai(const ProcessEnv& env, const DeviceUser& user);

class OpenAiAccount : public Model {
 public:
  explicit OpenAiAccount(ProviderConfig config);

  std::string_view name() const override { return "openai-oauth"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  CodexEndpoint::Account account(const std::stop_token& stop);
  void renew(OpenAiSignIn& sign_in, const std::stop_token& stop);

  const ProviderConfig config_;
  const SignIns sign_ins_;
  CodexEndpoint endpoint_;
  http::Client http_;
};

}  // namespace orvane::llm
