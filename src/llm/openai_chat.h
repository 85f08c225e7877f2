// OpenAI's chat completions, which most other services and all local servers speak too.
#pragma once

#include <string>

#include "base/http_client.h"
#include "llm/api_key.h"
#include "llm/model.h"
#include "llm/provider_config.h"
#include "llm/spare_members.h"

namespace orvane::llm {

// What the service has answered.
struct ChatAnswer {
  std::string text;
  std::string model;
  std::optional<Usage> usage;
  std::string finish_reason;
  bool is_refused = false;  // by the model, or by a filter

  // Throws for an answer that was cut off, and for one without a text.
  const std::string& whole_text() const;
};

// Of one object. `asked` is the model's name for answers that say none.
ChatAnswer chat_answer(const json::Value& response, std::string_view asked);
Completion completion_of(ChatAnswer answer);
JsonCompletion json_of(const ChatAnswer& answer);

// The exchange of all who speak the protocol.
class OpenAiChat {
 public:
  // How a service differs from OpenAI's own.
  struct Dialect {
    std::string_view default_url = "https://api.openai.com";
    bool is_compatible = false;  // takes what it is sent, whatever the model's name
    bool tells_about_call =
        false;  // gateways get the call's id, and its scope where the user wants that
    std::string_view session_header{};  // another name for the id, in place of all that
  };

  // They tell gateways what a call is for: its workload, workspace, project and user.
  static constexpr std::string_view metadata_headers[] = {"x-orvane-workload", "x-orvane-workspace",
                                                          "x-orvane-project", "x-orvane-user"};

  OpenAiChat(ProviderConfig config, Dialect dialect);

  const ProviderConfig& config() const { return config_; }

  ChatAnswer ask(const Request& request, const Call& call, const json::Value& response_format = {});
  // One object by the schema, which has to be in the strict form or to be taken as it is.
  JsonCompletion ask_by_schema(const Request& request, const json::Value& schema, const Call& call);

 private:
  json::Object body_of(const Request& request, const json::Value& response_format) const;
  http::Headers headers_for(const Call& call) const;
  json::Value send(const json::Object& body, const Call& call);

  const ProviderConfig config_;
  const Dialect dialect_;
  const Url url_;
  ApiKey key_;
  SpareMembers spare_members_;
  http::Client http_;
};

// The provider `openai`.
class OpenAi : public Model {
 public:
  explicit OpenAi(ProviderConfig config);

  std::string_view name() const override { return "openai"; }
  std::string_view model() const override { return chat_.config().model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  OpenAiChat chat_;
};

}  // namespace orvane::llm
