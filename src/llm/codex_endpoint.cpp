#include "llm/codex_endpoint.h"

#include "base/log.h"
#include "llm/exchange.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_codex{"orvane_llm::codex_responses"};
constexpr std::string_view path = "/backend-api/codex/responses";

Url url_of(const ProviderConfig& config) {
  Url url = parsed_url(config.base_url.value_or("https://chatgpt.com"));
  while (url.path.ends_with('/')) url.path.pop_back();
  if (url.path.empty())
    url.path = path;
  else if (!url.path.ends_with("/responses"))
    url.path += "/responses";
  return url;
}

}  // namespace

CodexEndpoint::CodexEndpoint(const ProviderConfig& config)
    : config_(config), url_(url_of(config)), spare_members_{"reasoning"} {}

responses::Answer CodexEndpoint::ask(const Request& request, const json::Value& schema,
                                     const Account& account, const Call& call) {
  json::Object body =
      responses::request_body(config_.model, request, schema, config_.reasoning_effort);
  // It refuses limits, and a question without instructions.
  for (const std::string_view member : {"max_output_tokens", "temperature"})
    body.stable_erase(member);
  if (!request.system) body["instructions"] = "";
  body["stream"] = true;

  http::Headers headers = config_.headers;
  headers.set("authorization", "Bearer " + account.token);
  headers.set("accept", "text/event-stream");
  headers.set("openai-beta", "responses=experimental");
  // We say who we are; a user may have agreed on another name with the service.
  if (!headers.contains("originator")) headers.set("originator", "orvane");
  headers.set("session_id", call.id.text());
  if (account.id) headers.set("chatgpt-account-id", *account.id);
  log_codex.debug("POST codex responses", {{"url", redact_url(url_.text())}});
  return spare_members_.ask(std::move(body), [&](const json::Object& sent) {
    return responses::read(post_json(http_, url_, headers, sent, config_.timeout, call.stop),
                           config_.model, json::write(sent));
  });
}

}  // namespace orvane::llm
