/*
 * Signs a user in to OpenAI by a device code and then answers calls with the tokens gained.
 * log_in_to_openai fetches a code, shows it, polls until it is approved, and exchanges the
 * approval for tokens. Afterwards every completion first goes through account(), which reads the
 * stored sign-in, has it renewed when it is about to end, and hands the access token to the
 * endpoint. First sign-in and renewal both pass through OpenAiSignIn::take, so the two keep
 * tokens, end and account in the same way.
 */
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
// A token counts as ended one minute early, so that it does not run out while a request is on its
// way.
constexpr std::uint64_t renewed_before_end_ms = 60'000;
constexpr std::string_view client_variable = "ORVANE_OPENAI_CLIENT_ID";

std::uint64_t now_ms() {
  return static_cast<std::uint64_t>(now_micros() / 1000);
}
bool lasts(const OpenAiSignIn& sign_in) {
  // The minute is added on the left instead of taken from expires, which is unsigned and would
  // wrap when smaller than that. With expires at 1,000,000 the token lasts while the clock is
  // below 940,000.
  return now_ms() + renewed_before_end_ms < sign_in.expires;
}

// Where people sign in.
std::string service_url(const ProcessEnv& env) {
  return env.text("ORVANE_OPENAI_AUTH_URL").value_or("https://auth.openai.com");
}

std::optional<std::string> text_in(const json::Value& value, std::string_view name) {
  const json::Value* found = json::find(value, name);
  if (!found || !found->is_string()) return std::nullopt;
  return std::string(found->get_string());
}

}  // namespace

const record::Table& OpenAiSignIn::table() {
  using S = OpenAiSignIn;
  // The quoted names are those of the record, and "accountId" and "clientId" differ from the
  // members. Renaming one would keep sign-ins written earlier from being read as before.
  static const auto table = record::Table::of<S>(
      "OAuthEntry", {
                        record::required<&S::type>("type"),
                        record::required<&S::access>("access").holds_secrets(),
                        record::required<&S::refresh>("refresh").holds_secrets(),
                        record::required<&S::expires>("expires"),
                        record::optional<&S::account_id>("accountId").left_out(),
                        record::optional<&S::client_id>("clientId").left_out(),
                    });
  return table;
}

// Looks in three places, from the most to the least specific: a claim of its own, a member of any
// other claim, then the first organization. A token of another shape gives nothing instead of an
// error, because the account is optional.
std::optional<std::string> account_in_token(std::string_view token) {
  const auto parts = text::split(token, '.');
  if (parts.size() < 2) return std::nullopt;
  std::string payload(parts[1]);
  // Tokens use the URL alphabet of base64 and leave out the padding; both are turned back before
  // decoding. A payload of 10 characters gets 2 signs, and one of 12 gets none, which is what the
  // outer remainder is for.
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

void OpenAiSignIn::take(const TokenAnswer& answer) {
  access = answer.access_token;
  // An answer need not bring a new refresh token; then the old one stays in use.
  refresh = answer.refresh_token.value_or(refresh);
  expires = answer.end_ms(std::chrono::hours(1));
  // The identity token is asked first and the access token second. That one has to be stored
  // already, or the old token would be searched.
  auto id = account_in_token(answer.id_token.value_or(""));
  if (!id) id = account_in_token(access);
  // When neither token names an account, the one known from before is kept.
  if (id) account_id = id;
}

// --- Signing in ----------------------------------------------------------------------------------

namespace {

// The user types in the user_code; polling sends both members back.
struct DeviceUserCode {
  std::string device_auth_id;
  std::string user_code;

  static const record::Table& table() {
    using C = DeviceUserCode;
    static const auto table = record::Table::of<C>(
        "DeviceUserCode",
        {
            record::required<&C::device_auth_id>("device_auth_id").holds_secrets(),
            record::required<&C::user_code>("user_code").holds_secrets(),
        });
    return table;
  }
};

// The verifier comes from the service together with the code, and the exchange for tokens has to
// return both.
struct DeviceAuthorizationCode {
  std::string authorization_code;
  std::string code_verifier;

  static const record::Table& table() {
    using C = DeviceAuthorizationCode;
    static const auto table = record::Table::of<C>(
        "DeviceAuthorizationCode",
        {
            record::required<&C::authorization_code>("authorization_code").holds_secrets(),
            record::required<&C::code_verifier>("code_verifier").holds_secrets(),
        });
    return table;
  }
};

// The service sends a text.
std::chrono::seconds interval_in(const json::Value& code) {
  const json::Value* interval = json::find(code, "interval");
  // Used when the interval is missing or cannot be read as a number.
  std::uint64_t seconds = 5;
  try {
    if (interval) seconds = record::from_json<std::uint64_t>(*interval, record::Source::texts);
  } catch (const record::Error&) {
    // It says nothing that could be kept to.
  }
  // Three seconds are added so that polling stays slower than the service demands: the default of
  // 5 becomes 8.
  return at_least_a_second(seconds) + std::chrono::seconds(3);
}

}  // namespace

OpenAiSignIn log_in_to_openai(const ProcessEnv& env, const DeviceUser& user) {
  constexpr std::string_view name = "openai-oauth";
  // Settled before anything is sent, as every sign-in needs the identifier.
  const auto client = env.text(client_variable);
  if (!client)
    throw LlmError(LlmError::Kind::not_configured,
                   fmt::format("OpenAI wants to know which program its users let in: set {} to the "
                               "client identifier that it has given you",
                               client_variable));
  const std::string service = service_url(env);
  http::Client http;
  // Kept as JSON because it is read twice: for the codes here and for the interval when polling
  // starts.
  const json::Value answer = json_of(ask_for_token(
      http, {.label = "openai-oauth device authorization failed",
             .hint = "The service must know the client identifier in ORVANE_OPENAI_CLIENT_ID.",
             .url = service + "/api/accounts/deviceauth/usercode",
             .form = {{"client_id", *client}},
             .as_json = true}));
  const auto code = read_answer<DeviceUserCode>(answer);
  // Has to come before the polling, which waits for the user to enter this code.
  user.show({service + "/codex/device", code.user_code});

  // Made once for all rounds; just the timeout changes from one to the next.
  TokenRequest question{
      .label = "openai-oauth authorization polling failed",
      .hint = "Run `orvane auth login openai-oauth` again.",
      .url = service + "/api/accounts/deviceauth/token",
      .form = {{"device_auth_id", code.device_auth_id}, {"user_code", code.user_code}},
      .as_json = true};
  const auto approval = read_answer<DeviceAuthorizationCode>(poll(
      {.name = name, .patience = user.patience, .interval = interval_in(answer)}, user,
      [&](std::chrono::milliseconds timeout, std::chrono::seconds&) -> std::optional<json::Value> {
        question.timeout = timeout;
        const http::Client::Response decision = ask_service(http, question);
        // The service answers like this until the user has agreed. Returning nothing lets poll go
        // on, while any other failure ends the sign-in.
        if (decision.status == 403 || decision.status == 404) return std::nullopt;  // not yet
        if (!decision.is_success()) refuse_token(decision, question);
        return json_of(decision);
      }));

  // Sent as a form, unlike the two requests before it. The redirect address belongs to the service
  // itself; nothing here listens on it.
  const auto tokens = read_answer<TokenAnswer>(
      ask_for_token(http, {.label = "openai-oauth token exchange failed",
                           .hint = "Run `orvane auth login openai-oauth` again.",
                           .url = service + "/oauth/token",
                           .form = {{"grant_type", "authorization_code"},
                                    {"code", approval.authorization_code},
                                    {"redirect_uri", service + "/deviceauth/callback"},
                                    {"client_id", *client},
                                    {"code_verifier", approval.code_verifier}}}));
  // Required here although take() can do without: a first sign-in has no older refresh token to
  // fall back on and could not be renewed.
  if (!tokens.refresh_token)
    throw LlmError(LlmError::Kind::auth,
                   "openai-oauth token response did not include refresh_token");
  // Stored with the tokens, so that a renewal names the same program even if the variable has
  // changed since.
  OpenAiSignIn sign_in{.client_id = client};
  sign_in.take(tokens);
  return sign_in;
}

// --- Using it ------------------------------------------------------------------------------------

OpenAiAccount::OpenAiAccount(ProviderConfig config)
    : config_(std::move(config)), sign_ins_(config_.data_dir), endpoint_(config_) {}

void OpenAiAccount::renew(OpenAiSignIn& sign_in, const std::stop_token& stop) {
  // The variable is a fallback for sign-ins that were stored without an identifier.
  const auto client = sign_in.client_id ? sign_in.client_id : config_.env.text(client_variable);
  if (!client)
    throw LlmError(LlmError::Kind::not_configured,
                   fmt::format("the sign-in has to be renewed, and OpenAI wants to know for which "
                               "program: set {} to the client identifier that it was made with",
                               client_variable));
  log_account.info("openai-oauth token expired or near-expiry, refreshing");
  // The answer is read completely before take() changes anything, so a failed request leaves the
  // sign-in as it was.
  sign_in.take(read_answer<TokenAnswer>(
      ask_for_token(http_, {.label = "openai-oauth refresh failed",
                            .hint = "Run `orvane auth login openai-oauth` again.",
                            .url = service_url(config_.env) + "/oauth/token",
                            .form = {{"grant_type", "refresh_token"},
                                     {"refresh_token", sign_in.refresh},
                                     {"client_id", *client}},
                            .stop = stop})));
}

CodexEndpoint::Account OpenAiAccount::account(const std::stop_token& stop) {
  auto sign_in = sign_ins_.find<OpenAiSignIn>(OpenAiSignIn::name);
  // A token that still lasts is used straight from the store, without entering the renewal.
  if (sign_in && !lasts(*sign_in)) {
    sign_in = sign_ins_.renew<OpenAiSignIn>(
        OpenAiSignIn::name, {.stop = stop}, [&](OpenAiSignIn& latest) {
          // Works on the latest stored sign-in, not on the copy read above, whose refresh token
          // may have been replaced by another renewal.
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
  // The account is fetched anew for each call, so a renewed token is picked up at once. The call's
  // stop token reaches the renewal too. The empty second argument stands where complete_json
  // passes its schema.
  return endpoint_.ask(request, {}, account(call.stop), call).as_text();
}

JsonCompletion OpenAiAccount::complete_json(const Request& request, const json::Value& schema,
                                            const Call& call) {
  return endpoint_.ask(request, schema, account(call.stop), call).as_json();
}

}  // namespace orvane::llm
