#include "llm/copilot.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "base/text.h"
#include "base/time.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/responses.h"
#include "llm/schema_forms.h"
#include "llm/token_request.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_copilot{"orvane_llm::copilot"};
constexpr std::string_view default_url = "https://api.githubcopilot.com";
constexpr std::int64_t renewed_before_end_ms = 120'000;

using Kind = LlmError::Kind;

std::int64_t now_ms() {
  return now_micros() / 1000;
}

struct TokenOfCopilot {
  std::string token;
  std::int64_t expires_at = 0;

  std::int64_t end_ms() const {
    constexpr std::int64_t most_seconds = 100'000'000'000;  // what is more, is milliseconds
    return expires_at <= most_seconds ? expires_at * 1000 : expires_at;
  }
  static const record::Table& table() {
    static const auto table = record::Table::of<TokenOfCopilot>("CopilotTokenResponse", {
        record::required<&TokenOfCopilot::token>("token").holds_secrets(),
        record::required<&TokenOfCopilot::expires_at>("expires_at"),
    });
    return table;
  }
};

struct CopilotModel {
  std::string id;
  std::vector<std::string> endpoints;

  static const record::Table& table() {
    static const auto table = record::Table::of<CopilotModel>("CopilotModel", {
        record::required<&CopilotModel::id>("id"),
        record::defaulted<&CopilotModel::endpoints>("supported_endpoints"),
    });
    return table;
  }
};

struct CopilotModels {
  std::vector<CopilotModel> data;

  static const record::Table& table() {
    static const auto table = record::Table::of<CopilotModels>("CopilotModels", {
        record::required<&CopilotModels::data>("data"),
    });
    return table;
  }
};

// A token names the host for its user: "tid=...;proxy-ep=proxy.individual.githubcopilot.com;...".
std::optional<std::string> url_in(std::string_view token) {
  constexpr std::string_view name = "proxy-ep=";
  for (std::string_view piece : text::split(token, ';')) {
    piece = text::trim(piece);
    if (!piece.starts_with(name)) continue;
    const std::string_view host = text::trim(piece.substr(name.size()));
    if (host.empty()) continue;
    const bool has_scheme = host.starts_with("http://") || host.starts_with("https://");
    auto url = Url::parse((has_scheme ? "" : "https://") + std::string(host));
    if (!url) return std::nullopt;
    if (url->host.starts_with("proxy.")) url->host.replace(0, 5, "api");
    return fmt::format("{}://{}", url->scheme, url->authority());
  }
  return std::nullopt;
}

// The service wants to know the editor and its extension. We are neither, and say who we are. A
// user who has agreed on other names with GitHub sets them in `llm_headers`.
http::Headers common_headers(const ProviderConfig& config) {
  http::Headers headers = config.headers;
  for (const std::string_view name : {"editor-version", "editor-plugin-version"})
    if (!headers.contains(name)) headers.set(name, "orvane/" ORVANE_VERSION);
  headers.set("accept", "application/json");
  return headers;
}

http::Headers api_headers(const ProviderConfig& config, const std::string& token) {
  http::Headers headers = common_headers(config);
  headers.set("authorization", "Bearer " + token);
  headers.set("openai-organization", "github-copilot");
  headers.set("x-initiator", "user");
  return headers;
}

std::optional<std::string> given_token(const ProviderConfig& config) {
  return config.has_own_key ? config.key : config.env.text("GITHUB_COPILOT_API_TOKEN");
}

}  // namespace

const record::Table& CopilotSignIn::table() {
  using S = CopilotSignIn;
  static const auto table = record::Table::of<S>("CopilotAuthState", {
      record::required<&S::type>("type"),
      record::optional<&S::github_access>("githubAccess").left_out().holds_secrets(),
      record::optional<&S::github_expires>("githubExpires").left_out(),
      record::optional<&S::copilot_access>("copilotAccess").left_out().holds_secrets(),
      record::optional<&S::copilot_expires>("copilotExpires").left_out(),
      record::optional<&S::api_base_url>("apiBaseUrl").left_out(),
  });
  return table;
}

bool CopilotSignIn::has_lasting_token() const {
  return copilot_access && copilot_expires && now_ms() + renewed_before_end_ms < *copilot_expires;
}

Copilot::Copilot(ProviderConfig config)
    : config_(std::move(config)),
      url_(config_.env.text("COPILOT_API_URL") ? config_.env.text("COPILOT_API_URL")
                                               : config_.base_url),
      token_(given_token(config_)),
      github_token_(config_.env.text("COPILOT_GITHUB_TOKEN")),
      sign_ins_(config_.data_dir),
      spare_members_{"max_tokens", "temperature", "max_output_tokens", "reasoning"} {
  if (url_) parsed_url(*url_);
}

// --- Access --------------------------------------------------------------------------------------

void Copilot::exchange_token(CopilotSignIn& sign_in, const std::string& github_token,
                             const std::stop_token& stop) {
  log_copilot.info("copilot API token expired or missing, exchanging GitHub token");
  http::Headers headers = common_headers(config_);
  headers.set("authorization", "Bearer " + github_token);
  headers.set("x-github-api-version", "2025-04-01");
  const auto answer = read_answer<TokenOfCopilot>(ask_for_token(
      http_, {.label = "copilot token exchange failed",
              .hint = "Run `orvane auth login copilot` again.",
              .url = config_.env.text("ORVANE_COPILOT_TOKEN_URL")
                         .value_or("https://api.github.com/copilot_internal/v2/token"),
              .headers = std::move(headers),
              .stop = stop}));
  sign_in.copilot_access = answer.token;
  sign_in.copilot_expires = answer.end_ms();
  sign_in.api_base_url = url_in(answer.token).value_or(std::string(default_url));
}

Copilot::Access Copilot::access(const std::stop_token& stop) {
  const auto with = [&](const std::string& token, const std::optional<std::string>& url) {
    return Access{url_ ? *url_ : url.value_or(std::string(default_url)), token};
  };
  if (token_) return with(*token_, url_in(*token_));
  // Other programs' tokens for GitHub count last: few of them are good for Copilot.
  auto sign_in = github_token_ ? std::nullopt : sign_ins_.find<CopilotSignIn>(CopilotSignIn::name);
  const auto github_token = github_token_ || sign_in
                                ? github_token_
                                : config_.env.first_text({"GH_TOKEN", "GITHUB_TOKEN"});
  if (github_token) {
    const auto guard = lock_unless_stopped(lock_, stop);
    if (!unsigned_.has_lasting_token()) exchange_token(unsigned_, *github_token, stop);
    return with(*unsigned_.copilot_access, unsigned_.api_base_url);
  }
  if (sign_in && !sign_in->has_lasting_token())
    sign_in = sign_ins_.renew<CopilotSignIn>(
        CopilotSignIn::name, {.stop = stop}, [&](CopilotSignIn& latest) {
          if (!latest.has_lasting_token() && latest.github_access)
            exchange_token(latest, *latest.github_access, stop);
        });
  if (!sign_in || !sign_in->has_lasting_token())
    throw LlmError(
        Kind::not_configured,
        fmt::format("no copilot auth found at {}; run `orvane auth login copilot` or set "
                    "COPILOT_GITHUB_TOKEN",
                    sign_ins_.file().string()));
  return with(*sign_in->copilot_access, sign_in->api_base_url);
}

bool Copilot::needs_responses(const Access& access, const std::stop_token& stop) {
  const auto guard = lock_unless_stopped(lock_, stop);
  if (needs_responses_) return *needs_responses_;
  Url url = parsed_url(access.url);
  while (url.path.ends_with('/')) url.path.pop_back();
  url.path += "/models";
  log_copilot.debug("GET copilot model capabilities", {{"model", config_.model}});
  CopilotModels models;
  try {
    models =
        read_answer<CopilotModels>(exchange(http_, {.url = url,
                                                    .headers = api_headers(config_, access.token),
                                                    .timeout = config_.timeout,
                                                    .stop = stop}));
  } catch (const LlmError& error) {
    if (error.kind() != Kind::provider) throw;
    log_copilot.debug("copilot model metadata unavailable; using chat completions",
                      {{"status", error.status().value_or(0)}, {"model", config_.model}});
    return false;
  }
  const auto found = std::ranges::find(models.data, config_.model, &CopilotModel::id);
  if (found == models.data.end()) {
    log_copilot.warn("copilot model not found in /models catalogue; using chat completions",
                     {{"model", config_.model}});
    needs_responses_ = false;
    return false;
  }
  const auto has = [&](std::string_view path) {
    return std::ranges::count(found->endpoints, path) > 0;
  };
  // Older models say nothing of endpoints.
  if (!found->endpoints.empty() && !has("/chat/completions") && !has("/responses"))
    throw LlmError(Kind::unexpected_shape,
                   fmt::format("copilot model {} has no supported completion endpoint; advertised "
                               "endpoints: {}",
                               config_.model, json::write(record::to_json(found->endpoints))));
  needs_responses_ = !has("/chat/completions") && has("/responses");
  return *needs_responses_;
}

// --- Questions -----------------------------------------------------------------------------------

http::Client::Response Copilot::post(const Access& access, std::string_view path,
                                     const json::Object& body, const Call& call) {
  Url url = parsed_url(access.url);
  while (url.path.ends_with('/')) url.path.pop_back();
  url.path += path;
  log_copilot.debug("POST copilot", {{"url", redact_url(url.text())}});
  return post_json(http_, url, api_headers(config_, access.token), body, config_.timeout,
                   call.stop);
}

ChatAnswer Copilot::chat(const Access& access, const Request& request, const json::Value& schema,
                         const Call& call) {
  json::Array messages;
  if (request.system) messages.push_back({{"role", "system"}, {"content", *request.system}});
  for (const Message& message : request.messages)
    messages.push_back({{"role", record::name(message.role)}, {"content", message.text}});
  json::Object body{{"model", config_.model}, {"messages", std::move(messages)}};
  const OpenAiRules rules = openai_rules(config_.model, std::nullopt);
  body["max_tokens"] = request.max_tokens;
  if (request.temperature && rules.takes_temperature)
    body["temperature"] = record::to_json(*request.temperature);
  body["stream"] = false;
  if (!schema.is_null())
    body["response_format"] = {
        {"type", "json_schema"},
        {"json_schema", {{"name", "Result"}, {"schema", strict_schema(schema)}, {"strict", true}}}};
  return spare_members_.ask(std::move(body), [&](const json::Object& sent) {
    return chat_answer(json_of(post(access, "/chat/completions", sent, call)), config_.model);
  });
}

Completion Copilot::complete(const Request& request, const Call& call) {
  const Access access = this->access(call.stop);
  if (!needs_responses(access, call.stop)) return completion_of(chat(access, request, {}, call));
  return spare_members_.ask(
      responses::request_body(config_.model, request, {}, config_.reasoning_effort),
      [&](const json::Object& sent) {
        return responses::read(post(access, "/responses", sent, call), config_.model,
                               json::write(sent))
            .as_text();
      });
}

JsonCompletion Copilot::complete_json(const Request& request, const json::Value& schema,
                                      const Call& call) {
  const Access access = this->access(call.stop);
  if (!needs_responses(access, call.stop)) return json_of(chat(access, request, schema, call));
  return spare_members_.ask(
      responses::request_body(config_.model, request, schema, config_.reasoning_effort),
      [&](const json::Object& sent) {
        return responses::read(post(access, "/responses", sent, call), config_.model,
                               json::write(sent))
            .as_json();
      });
}

}  // namespace orvane::llm
