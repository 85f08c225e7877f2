// Where ChatGPT accounts answer: the service behind OpenAI's program Codex. The providers
// `openai-oauth` and `codex` differ only in how they come by the account's token.
#pragma once

#include <optional>
#include <string>

#include "base/http_client.h"
#include "llm/model.h"
#include "llm/provider_config.h"
#include "llm/responses.h"
#include "llm/spare_members.h"

namespace orvane::llm {

class CodexEndpoint {
 public:
  struct Account {
    std::string token;
    std::optional<std::string> id;
  };

  explicit CodexEndpoint(const ProviderConfig& config);

  // `schema` is null for an answer in words.
  responses::Answer ask(const Request& request, const json::Value& schema, const Account& account,
                        const Call& call);

 private:
  const ProviderConfig config_;
  const Url url_;
  SpareMembers spare_members_;
  http::Client http_;
};

}  // namespace orvane::llm
