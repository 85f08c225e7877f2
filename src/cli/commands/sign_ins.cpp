/*
 * Signs the user in to one of three providers, reports on what is stored and signs out again. All
 * handlers share one store, opened from the configured data directory, in which each provider has
 * an entry under the fixed name of its record type. Signing in checks the options, gets a token or
 * runs a device sign-in, and writes the entry; the status command reads the entries back, and
 * signing out removes one. Expiry times are handled in milliseconds throughout.
 */
#include "cli/commands/sign_ins.h"

#include <fmt/format.h>

#include "base/text.h"
#include "base/time.h"
#include "base/url.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/server/stored_login.h"
#include "llm/copilot_access.h"
#include "llm/openai_account.h"
#include "llm/sign_ins.h"

namespace orvane::cli {

// The order counts: log_out uses the value as an index into its table of entry names, so a new
// provider must take the same position in both.
enum class AuthProvider { openai_oauth, copilot, oidc_device };

// The unnamed parameter only selects the overload for this enum. The table is built on the first
// call and shared afterwards; its words also become part of the sign-out message keys.
const record::Names& names_of(AuthProvider) {
  using enum AuthProvider;
  static const record::Names names("AuthProvider", {
      {openai_oauth, "openai-oauth", {}, "OpenAI ChatGPT/Codex OAuth backend"},
      {copilot, "copilot", {}, "GitHub Copilot Chat backend"},
      {oidc_device, "oidc-device", {},
       "Generic OIDC device-authorization grant (e.g. Keycloak). Stores a per-developer token the "
       "lifecycle hooks use to authenticate to the orvane server, instead of a shared static "
       "`--auth-token`"},
  });
  return names;
}

namespace {

std::int64_t now_ms() {
  return now_micros() / 1000;
}

// Gives the time left, rounded down to whole minutes: 90 and a half minutes become "1h 30m", and
// 30 seconds become "0m".
std::string expires_in(std::int64_t end_ms) {
  const std::int64_t minutes = (end_ms - now_ms()) / 60'000;
  // Tested on the milliseconds, not on the minutes, because division rounds toward zero and an end
  // 30 seconds ago would otherwise read as "0m".
  if (end_ms <= now_ms()) return "expired";
  return minutes < 60 ? fmt::format("{}m", minutes)
                      : fmt::format("{}h {}m", minutes / 60, minutes % 60);
}

void say_file(const llm::SignIns& sign_ins, const Invocation& invocation) {
  invocation.say("cli-auth-token-file", {{"value0", display_path(sign_ins.file())}});
}

// --- Signing in ----------------------------------------------------------------------------------

struct LoginArgs {
  AuthProvider provider{};
  // Ten minutes unless given; user_at_terminal caps larger values.
  std::uint64_t timeout_secs = 600;
  std::optional<std::string> github_token;
  // Refused for OpenAI, optional for Copilot, and needed for the generic provider unless a former
  // sign-in supplies it.
  std::optional<std::string> client_id;
  std::optional<std::string> issuer;
};

// The text of what is wrong with them; empty when nothing is.
std::string_view fault_in(const LoginArgs& args) {
  using enum AuthProvider;
  const bool is_openai = args.provider == openai_oauth, is_oidc = args.provider == oidc_device;
  const std::pair<bool, std::string_view> faults[] = {
      {is_openai && (args.github_token || args.client_id || args.issuer),
       "cli-auth-github-token-client-id-issuer-do-not-apply-to-auth-login-openai-oauth"},
      {is_oidc && args.github_token, "cli-auth-github-token-applies-only-to-auth-login-copilot"},
      {is_oidc && !args.issuer, "cli-auth-issuer-is-required-for-auth-login-oidc-device"},
      {is_oidc && !args.client_id, "cli-auth-client-id-is-required-for-auth-login-oidc-device"},
      {args.provider == copilot && args.issuer,
       "cli-auth-issuer-applies-only-to-auth-login-oidc-device"},
  };
  // The first fault in the table wins, so a generic sign-in lacking both values is told of the
  // issuer first. The returned views point to string literals and outlive the local table.
  for (const auto& [is_fault, text] : faults)
    if (is_fault) return text;
  return "";
}

// The callback keeps a reference to invocation, so the result must not outlive it.
llm::DeviceUser user_at_terminal(const LoginArgs& args, const Invocation& invocation) {
  // The cap of 31,622,400 seconds keeps a huge unsigned argument from turning negative or
  // overflowing when it becomes a signed duration.
  constexpr std::uint64_t a_year = 366 * 24 * 60 * 60;
  return {.patience = std::chrono::seconds(std::min(args.timeout_secs, a_year)),
          .show = [&invocation](const llm::DeviceCode& code) {
            invocation.say("cli-auth-open-this-url-complete", {{"value0", code.url}});
            // Some servers give a link that already contains the code; with no separate code, that
            // line is left out.
            if (!code.user_code.empty())
              invocation.say("cli-auth-enter-code", {{"value0", code.user_code}});
            invocation.say("cli-auth-waiting-for-authorization");
          }};
}

int log_in(const LoginArgs& given, Invocation& invocation) {
  // A copy, because the issuer and client id of a former sign-in may be filled in below before the
  // check.
  LoginArgs args = given;
  const llm::SignIns sign_ins(invocation.config.data_dir);
  // Only when both are missing is the former pair taken over. With one of them given, the other is
  // not borrowed, as it could belong to a different issuer; fault_in then asks for it.
  if (args.provider == AuthProvider::oidc_device && !args.issuer && !args.client_id) {
    // Whoever signs in again does so at the same place.
    if (const auto last = sign_ins.find<StoredLogin>(StoredLogin::name)) {
      args.issuer = last->issuer;
      args.client_id = last->client_id;
    }
  }
  // Must follow the filling in above, or signing in again without options would be refused. It
  // also guarantees the two values that the generic case dereferences.
  if (const std::string_view fault = fault_in(args); !fault.empty()) {
    // An error report takes whatever follows "--github-token" for a secret.
    invocation.note("cli-error-report", {{"message", invocation.localizer.text(fault)}});
    return 1;
  }
  const llm::DeviceUser user = user_at_terminal(args, invocation);
  switch (args.provider) {
    case AuthProvider::openai_oauth: {
      const llm::OpenAiSignIn sign_in = llm::log_in_to_openai(invocation.env, user);
      sign_ins.store(sign_in.name, record::to_json(sign_in));
      invocation.say("cli-auth-openai-oauth-logged-in");
      if (sign_in.account_id)
        invocation.say("cli-auth-account-account-id", {{"value0", *sign_in.account_id}});
      break;
    }
    case AuthProvider::copilot: {
      auto token = args.github_token;
      // A blank option counts as no option, so the environment is tried next, in the order of the
      // names given.
      if (!token || text::is_blank(*token))
        token = invocation.env.first_text({"COPILOT_GITHUB_TOKEN", "GH_TOKEN", "GITHUB_TOKEN"});
      // A token at hand is stored as it is and no device sign-in takes place; the client id
      // matters only for the other path.
      const llm::CopilotSignIn sign_in =
          token ? llm::CopilotSignIn{.github_access = token}
                : llm::log_in_to_github(invocation.env, args.client_id, user);
      sign_ins.store(sign_in.name, record::to_json(sign_in));
      invocation.say("cli-auth-copilot-logged-in");
      break;
    }
    case AuthProvider::oidc_device: {
      // The qualification is needed: inside the unnamed namespace, the handler of the same name
      // hides the function from stored_login.h.
      StoredLogin login = cli::log_in(*args.issuer, *args.client_id, user);
      const ServerTarget server = configured_address(invocation.config);
      // The server is recorded only if one was configured; otherwise the field keeps what the
      // sign-in returned.
      if (server.configured) login.server = display_server_url(server);
      sign_ins.store(login.name, record::to_json(login));
      invocation.say("cli-auth-oidc-device-logged-in");
      invocation.say("cli-auth-issuer-issuer", {{"value0", login.issuer}});
      break;
    }
  }
  say_file(sign_ins, invocation);
  return 0;
}

// --- What there is -------------------------------------------------------------------------------

void show_openai(const llm::SignIns& sign_ins, const Invocation& invocation) {
  const auto sign_in = sign_ins.find<llm::OpenAiSignIn>(llm::OpenAiSignIn::name);
  invocation.say(sign_in ? "cli-auth-openai-oauth-logged-in"
                         : "cli-auth-openai-oauth-not-logged-in");
  // Without an entry there is neither an account nor an expiry to read.
  if (!sign_in) return;
  if (sign_in->account_id)
    invocation.say("cli-auth-account-account-id", {{"value0", *sign_in->account_id}});
  invocation.say("cli-auth-expires-in",
                 {{"value0", expires_in(static_cast<std::int64_t>(sign_in->expires))}});
}

void show_copilot(const llm::SignIns& sign_ins, const Invocation& invocation) {
  const auto sign_in = sign_ins.find<llm::CopilotSignIn>(llm::CopilotSignIn::name);
  if (!sign_in) return invocation.say("cli-auth-copilot-not-logged-in");
  // A GitHub token with less than two minutes left no longer counts as fit for renewal: with 90
  // seconds to go, can_renew is false.
  constexpr std::int64_t margin_ms = 120'000;
  // A token without a stored expiry is taken as still good.
  const bool can_renew =
      sign_in->github_access &&
      (!sign_in->github_expires || *sign_in->github_expires > now_ms() + margin_ms);
  // Three outcomes: renewable, usable only through its lasting cached token, or not signed in. The
  // expiry lines below are printed in each case, so the last outcome can come with "expired".
  invocation.say(can_renew ? "cli-auth-copilot-logged-in"
                 : sign_in->has_lasting_token()
                     ? "cli-auth-copilot-cached-token-valid-no-github-token-stored-for-refresh"
                     : "cli-auth-copilot-not-logged-in-cached-token-expired-and-no-refreshable-"
                       "github-token-s");
  if (sign_in->github_expires)
    invocation.say("cli-auth-github-token-expires-in",
                   {{"value0", expires_in(*sign_in->github_expires)}});
  if (sign_in->copilot_expires)
    invocation.say("cli-auth-cached-copilot-token-expires-in",
                   {{"value0", expires_in(*sign_in->copilot_expires)}});
  // The URL is redacted before it is shown, since such an address can carry credentials.
  if (sign_in->api_base_url)
    invocation.say("cli-auth-api-base-api-base-url",
                   {{"value0", redact_url(*sign_in->api_base_url)}});
}

void show_organisation(const llm::SignIns& sign_ins, const Invocation& invocation) {
  const auto sign_in = sign_ins.find<StoredLogin>(StoredLogin::name);
  invocation.say(sign_in ? "cli-auth-oidc-device-logged-in" : "cli-auth-oidc-device-not-logged-in");
  if (!sign_in) return;
  invocation.say("cli-auth-issuer-issuer", {{"value0", sign_in->issuer}});
  invocation.say("cli-auth-expires-in",
                 {{"value0", expires_in(static_cast<std::int64_t>(sign_in->expires))}});
}

struct StatusArgs {};

int status(const StatusArgs&, Invocation& invocation) {
  const llm::SignIns sign_ins(invocation.config.data_dir);
  // The three functions share one signature, which lets the list hold them as plain function
  // pointers. The path of the file is repeated after each answer.
  for (const auto show : {show_openai, show_copilot, show_organisation}) {
    show(sign_ins, invocation);
    say_file(sign_ins, invocation);
  }
  return 0;
}

// --- Signing out ---------------------------------------------------------------------------------

struct LogoutArgs {
  AuthProvider provider{};
};

int log_out(const LogoutArgs& args, Invocation& invocation) {
  const llm::SignIns sign_ins(invocation.config.data_dir);
  // Must keep the order of AuthProvider: oidc_device has the value 2 and so selects
  // StoredLogin::name.
  constexpr std::string_view entries[] = {llm::OpenAiSignIn::name, llm::CopilotSignIn::name,
                                          StoredLogin::name};
  sign_ins.remove(entries[static_cast<std::size_t>(args.provider)]);
  // The key comes from the provider's name, for example "cli-auth-copilot-logged-out"; a new
  // provider needs a message of that form. It is said without asking whether there was an entry.
  invocation.say(fmt::format("cli-auth-{}-logged-out", record::name(args.provider)));
  say_file(sign_ins, invocation);
  return 0;
}

}  // namespace

// Log lines would only stand between the answers.

Command auth_login_command() {
  using L = LoginArgs;
  return Command::of<L>("login", log_in,
                        {positional<&L::provider>("provider").required(),
                         option<&L::timeout_secs>("timeout_secs"),
                         option<&L::github_token>("github_token").secret(),
                         option<&L::client_id>("client_id"), option<&L::issuer>("issuer")})
      .needs(Preparation::configuration);
}

// Takes no provider, so each call reports on all three.
Command auth_status_command() {
  return Command::of<StatusArgs>("status", status).needs(Preparation::configuration);
}

Command auth_logout_command() {
  return Command::of<LogoutArgs>("logout", log_out,
                                 {positional<&LogoutArgs::provider>("provider").required()})
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
