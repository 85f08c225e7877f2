#include "cli/commands/sign_ins.h"

#include <fmt/format.h>

#include "base/time.h"
#include "base/url.h"
#include "cli/invocation.h"
#include "cli/stored_login.h"
#include "llm/copilot_access.h"
#include "llm/openai_account.h"
#include "llm/sign_ins.h"

namespace orvane::cli {

enum class AuthProvider { openai_oauth, copilot, oidc_device };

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

std::string expires_in(std::int64_t end_ms) {
  const std::int64_t minutes = (end_ms - now_ms()) / 60'000;
  if (end_ms <= now_ms()) return "expired";
  return minutes < 60 ? fmt::format("{}m", minutes)
                      : fmt::format("{}h {}m", minutes / 60, minutes % 60);
}

void say_file(const llm::SignIns& sign_ins, const Invocation& invocation) {
  invocation.say("cli-auth-token-file", {{"value0", display_path(sign_ins.file())}});
}

// --- What there is -------------------------------------------------------------------------------

void show_openai(const llm::SignIns& sign_ins, const Invocation& invocation) {
  const auto sign_in = sign_ins.find<llm::OpenAiSignIn>(llm::OpenAiSignIn::name);
  invocation.say(sign_in ? "cli-auth-openai-oauth-logged-in"
                         : "cli-auth-openai-oauth-not-logged-in");
  if (!sign_in) return;
  if (sign_in->account_id)
    invocation.say("cli-auth-account-account-id", {{"value0", *sign_in->account_id}});
  invocation.say("cli-auth-expires-in",
                 {{"value0", expires_in(static_cast<std::int64_t>(sign_in->expires))}});
}

void show_copilot(const llm::SignIns& sign_ins, const Invocation& invocation) {
  const auto sign_in = sign_ins.find<llm::CopilotSignIn>(llm::CopilotSignIn::name);
  if (!sign_in) return invocation.say("cli-auth-copilot-not-logged-in");
  constexpr std::int64_t margin_ms = 120'000;
  const bool can_renew =
      sign_in->github_access &&
      (!sign_in->github_expires || *sign_in->github_expires > now_ms() + margin_ms);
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
  constexpr std::string_view entries[] = {llm::OpenAiSignIn::name, llm::CopilotSignIn::name,
                                          StoredLogin::name};
  sign_ins.remove(entries[static_cast<std::size_t>(args.provider)]);
  invocation.say(fmt::format("cli-auth-{}-logged-out", record::name(args.provider)));
  say_file(sign_ins, invocation);
  return 0;
}

}  // namespace

// Log lines would only stand between the answers.

Command auth_status_command() {
  return Command::of<StatusArgs>("status", status).needs(Preparation::configuration);
}

Command auth_logout_command() {
  return Command::of<LogoutArgs>("logout", log_out,
                                 {positional<&LogoutArgs::provider>("provider").required()})
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
