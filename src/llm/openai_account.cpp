#include "llm/openai_account.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/log.h"
#include "base/text.h"
#include "base/time.h"
#include "llm/exchange.h"
#include "llm/token_request.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_account{"orvane_llm::openai_oauth"};
constexpr std::uint64_t renewed_before_end_ms = 60'000;
constexpr std::uint64_t usual_lifetime_s = 3600;
constexpr std::uint64_t longest_lifetime_s = 366 * 24 * 3600;
constexpr std::string_view client_variable = "ORVANE_OPENAI_CLIENT_ID";

std::uint64_t now_ms() {
  return static_cast<std::uint64_t>(now_micros() / 1000);
}
bool lasts(const OpenAiSignIn& sign_in) {
  return now_ms() + renewed_before_end_ms < sign_in.expires;
}

std::optional<std::string> text_in(const json::Value& value, std::string_view name) {
  const json::Value* found = json::find(value, name);
  if (!found || !found->is_string()) return std::nullopt;
  return std::string(found->get_string());
}

}  // namespace

const record::Table& OpenAiSignIn::table() {
  using S = OpenAiSignIn;
  static const auto table = record::Table::of<S>("OAuthEntry", {
      record::required<&S::type>("type"),
      record::required<&S::access>("access").holds_secrets(),
      record::required<&S::refresh>("refresh").holds_secrets(),
      record::required<&S::expires>("expires"),
      record::optional<&S::account_id>("accountId").left_out(),
  });
  return table;
}

std::optional<std::string> account_in_token(std::string_view token) {
  const auto parts = text::split(token, '.');
  if (parts.size() < 2) return std::nullopt;
  std::string payload(parts[1]);
  std::ranges::replace(payload, '-', '+');
  std::ranges::replace(payload, '_', '/');
  payload.append((4 - payload.size() % 4) % 4, '=');
  const json::Value claims = json::parse_or_null(digest::from_base64(payload).value_or(""));
  if (!claims.is_object()) return std::nullopt;
  // It stands there itself, or within the service's own claim.
  constexpr std::string_view member = "chatgpt_account_id";
  if (auto id = text_in(claims, member)) return id;
  for (const auto& claim : claims.get_object())
    if (auto id = text_in(claim.value(), member)) return id;
  const json::Value* organizations = json::find(claims, "organizations");
  if (!organizations || !organizations->is_array() || organizations->get_array().empty())
    return std::nullopt;
  return text_in(organizations->get_array().front(), "id");
}

OpenAiAccount::OpenAiAccount(ProviderConfig config)
    : config_(std::move(config)), sign_ins_(config_.data_dir), endpoint_(config_) {}

void OpenAiAccount::renew(OpenAiSignIn& sign_in, const std::stop_token& stop) {
  const auto client = config_.env.text(client_variable);
  if (!client)
    throw LlmError(LlmError::Kind::not_configured,
                   fmt::format("the sign-in has to be renewed, and OpenAI wants to know for which "
                               "program: set {} to the client identifier that it was made with",
                               client_variable));
  log_account.info("openai-oauth token expired or near-expiry, refreshing");
  const auto answer = read_answer<TokenAnswer>(
      ask_for_token(http_, {.label = "openai-oauth refresh failed",
                            .hint = "Run `orvane auth login openai-oauth` again.",
                            .url = config_.env.text("ORVANE_OPENAI_TOKEN_URL")
                                       .value_or("https://auth.openai.com/oauth/token"),
                            .form = {{"grant_type", "refresh_token"},
                                     {"refresh_token", sign_in.refresh},
                                     {"client_id", *client}},
                            .stop = stop}));
  sign_in.access = answer.access_token;
  sign_in.refresh = answer.refresh_token.value_or(sign_in.refresh);
  sign_in.expires =
      now_ms() + std::min(answer.expires_in.value_or(usual_lifetime_s), longest_lifetime_s) * 1000;
  auto id = account_in_token(answer.id_token.value_or(""));
  if (!id) id = account_in_token(answer.access_token);
  if (id) sign_in.account_id = id;
}

CodexEndpoint::Account OpenAiAccount::account(const std::stop_token& stop) {
  auto sign_in = sign_ins_.find<OpenAiSignIn>(OpenAiSignIn::name);
  if (sign_in && !lasts(*sign_in)) {
    sign_in = sign_ins_.renew<OpenAiSignIn>(
        OpenAiSignIn::name, {.stop = stop}, [&](OpenAiSignIn& latest) {
          if (!lasts(latest)) renew(latest, stop);  // else somebody else has, while we waited
        });
  }
  if (!sign_in)
    throw LlmError(
        LlmError::Kind::not_configured,
        fmt::format("no openai-oauth token found at {}; run `orvane auth login openai-oauth`",
                    sign_ins_.file().string()));
  return {sign_in->access, sign_in->account_id};
}

Completion OpenAiAccount::complete(const Request& request, const Call& call) {
  return endpoint_.ask(request, {}, account(call.stop), call).as_text();
}

JsonCompletion OpenAiAccount::complete_json(const Request& request, const json::Value& schema,
                                            const Call& call) {
  return endpoint_.ask(request, schema, account(call.stop), call).as_json();
}

}  // namespace orvane::llm
