#include "llm/copilot_access.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/text.h"
#include "base/time.h"
#include "llm/error.h"
#include "llm/exchange.h"
#include "llm/token_request.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_copilot{"orvane_llm::copilot"};
constexpr std::string_view default_url = "https://api.githubcopilot.com";
constexpr std::int64_t renewed_before_end_ms = 120'000;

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
    static const auto table = record::Table::of<TokenOfCopilot>(
        "CopilotTokenResponse",
        {
            record::required<&TokenOfCopilot::token>("token").holds_secrets(),
            record::required<&TokenOfCopilot::expires_at>("expires_at"),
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

std::optional<std::string> given_token(const ProviderConfig& config) {
  return config.has_own_key ? config.key : config.env.text("GITHUB_COPILOT_API_TOKEN");
}

}  // namespace

const record::Table& CopilotSignIn::table() {
  using S = CopilotSignIn;
  static const auto table = record::Table::of<S>(
      "CopilotAuthState",
      {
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

CopilotSignIn log_in_to_github(const ProcessEnv& env, std::optional<std::string> client_id,
                               const DeviceUser& user) {
  if (!client_id) client_id = env.text("ORVANE_COPILOT_CLIENT_ID");
  if (!client_id)
    throw LlmError(LlmError::Kind::not_configured,
                   "GitHub wants to know which program its users let in: set "
                   "ORVANE_COPILOT_CLIENT_ID (or --client-id) to the client identifier that it has "
                   "given you. With `--github-token` none is needed");
  const std::string service = env.text("ORVANE_GITHUB_URL").value_or("https://github.com");
  http::Client http;
  const TokenAnswer answer = log_in_by_device(http,
                                              {.name = "copilot GitHub",
                                               .code_url = service + "/login/device/code",
                                               .token_url = service + "/login/oauth/access_token",
                                               .client_id = *client_id,
                                               .scope = "read:user"},
                                              user);
  CopilotSignIn sign_in{.github_access = answer.access_token};
  if (answer.expires_in)  // few programs get such tokens
    sign_in.github_expires = static_cast<std::int64_t>(answer.end_ms({}));
  return sign_in;
}

CopilotAccess::CopilotAccess(const ProviderConfig& config)
    : config_(config),
      url_(config.env.text("COPILOT_API_URL") ? config.env.text("COPILOT_API_URL")
                                              : config.base_url),
      token_(given_token(config)),
      github_token_(config.env.text("COPILOT_GITHUB_TOKEN")),
      sign_ins_(config.data_dir) {
  if (url_) parsed_url(*url_);
}

void CopilotAccess::exchange(CopilotSignIn& sign_in, const std::string& github_token,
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

CopilotAccess::Access CopilotAccess::access(const std::stop_token& stop) {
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
    if (!unsigned_.has_lasting_token()) exchange(unsigned_, *github_token, stop);
    return with(*unsigned_.copilot_access, unsigned_.api_base_url);
  }
  if (sign_in && !sign_in->has_lasting_token())
    sign_in = sign_ins_.renew<CopilotSignIn>(
        CopilotSignIn::name, {.stop = stop}, [&](CopilotSignIn& latest) {
          if (!latest.has_lasting_token() && latest.github_access)
            exchange(latest, *latest.github_access, stop);
        });
  if (!sign_in || !sign_in->has_lasting_token())
    throw LlmError(
        LlmError::Kind::not_configured,
        fmt::format("no copilot auth found at {}; run `orvane auth login copilot` or set "
                    "COPILOT_GITHUB_TOKEN",
                    sign_ins_.file().string()));
  return with(*sign_in->copilot_access, sign_in->api_base_url);
}

CopilotAccess::Request CopilotAccess::request(std::string_view path, const std::stop_token& stop) {
  const Access access = this->access(stop);
  Request request{.url = parsed_url(access.url), .headers = common_headers(config_)};
  while (request.url.path.ends_with('/')) request.url.path.pop_back();
  request.url.path += path;
  request.headers.set("authorization", "Bearer " + access.token);
  request.headers.set("openai-organization", "github-copilot");
  request.headers.set("x-initiator", "user");
  return request;
}

}  // namespace orvane::llm
