// The provider `copilot`: a GitHub Copilot subscription. A token of GitHub is exchanged for one of
// Copilot, which lasts for half an hour.
#pragma once

#include <cstdint>
#include <mutex>

#include "base/http_client.h"
#include "llm/model.h"
#include "llm/openai_chat.h"
#include "llm/provider_config.h"
#include "llm/sign_ins.h"

namespace orvane::llm {

// The entry "copilot" of the user's sign-ins. Times are in milliseconds since the Unix epoch.
struct CopilotSignIn {
  static constexpr std::string_view name = "copilot";

  std::string type = "oauth";
  std::optional<std::string> github_access;
  std::optional<std::int64_t> github_expires;
  std::optional<std::string> copilot_access;
  std::optional<std::int64_t> copilot_expires;
  std::optional<std::string> api_base_url;

  bool has_lasting_token() const;
  static const record::Table& table();
};

class Copilot : public Model {
 public:
  explicit Copilot(ProviderConfig config);

  std::string_view name() const override { return "copilot"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  struct Access {
    std::string url;
    std::string token;
  };
  Access access(const std::stop_token& stop);
  void exchange_token(CopilotSignIn& sign_in, const std::string& github_token,
                      const std::stop_token& stop);

  // Some models are only there for the protocol "Responses".
  bool needs_responses(const Access& access, const std::stop_token& stop);
  http::Client::Response post(const Access& access, std::string_view path, const json::Object& body,
                              const Call& call);
  ChatAnswer chat(const Access& access, const Request& request, const json::Value& schema,
                  const Call& call);

  const ProviderConfig config_;
  const std::optional<std::string> url_;
  const std::optional<std::string> token_;         // of Copilot, from the user
  const std::optional<std::string> github_token_;  // in place of a sign-in
  const SignIns sign_ins_;
  SpareMembers spare_members_;
  std::timed_mutex lock_;   // held while the service is asked for what is kept here
  CopilotSignIn unsigned_;  // what came for `github_token_`; no sign-in, so never stored
  std::optional<bool> needs_responses_;
  http::Client http_;
};

}  // namespace orvane::llm
