// The provider `codex`: the ChatGPT account with which the user's own program Codex is signed in.
// Only that program renews the sign-in; we ask it to, and never write its file.
#pragma once

#include <filesystem>
#include <mutex>

#include "llm/codex_endpoint.h"
#include "llm/model.h"
#include "llm/provider_config.h"

namespace orvane::llm {

class Codex : public Model {
 public:
  explicit Codex(ProviderConfig config);

  std::string_view name() const override { return "codex"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  responses::Answer ask(const Request& request, const json::Value& schema, const Call& call);
  // Another account than the one that was refused.
  CodexEndpoint::Account renewed(const CodexEndpoint::Account& refused,
                                 const std::stop_token& stop);
  void ask_codex_to_renew(const std::stop_token& stop) const;

  const ProviderConfig config_;
  const std::filesystem::path file_;
  const std::string program_;
  CodexEndpoint endpoint_;
  std::timed_mutex lock_;  // one program renews for all who wait
};

}  // namespace orvane::llm
