#include "cli/hook/outbox.h"

#include "base/text.h"
#include "cli/hook/delivery.h"
#include "cli/server/client.h"
#include "cli/server/hook_credentials.h"
#include "cli/server/stored_login.h"

namespace orvane::cli {

Outbox::Outbox(const ChosenServer* chosen, std::string_view server_url,
               const std::optional<std::string>& token, const Config& config, const ProcessEnv& env)
    : data_dir_(config.data_dir), profile_(chosen ? chosen->name : "") {
  ServerTarget target;
  if (chosen) {
    target = build_server_target(chosen->url, chosen->token, true);
  } else {
    const std::string_view url = text::trim(server_url);
    target = build_server_target(url.empty() ? config.server_url : url, token.value_or(""), true,
                                 config.base_path);
    if (target.token.empty()) target.token = env.text("ORVANE_AUTH_TOKEN").value_or("");
    if (target.token.empty()) target.token = read_hook_token(data_dir_).value_or("");
  }
  server_ = target.origin + target.base_path;
  token_ = target.token;
}

std::string Outbox::token_now() const {
  return token_.empty() ? last_login_token(data_dir_).value_or("") : token_;
}

spool::Waiting Outbox::add(std::string_view query, const json::Value& payload) const {
  spool::Entry entry{.url = server_ + "/hook?" + std::string(query), .body = json::write(payload)};
  if (!token_.empty()) {
    entry.auth_mode = spool::AuthMode::token;
    entry.token = token_;
  } else if (std::filesystem::exists(data_dir_ / "auth.json")) {
    entry.auth_mode = spool::AuthMode::login;
  }
  if (is_of_checkout()) entry.profile = profile_;
  return spool::add(data_dir_, std::move(entry));
}

bool Outbox::send(std::string_view query, const json::Value& payload,
                  std::chrono::milliseconds timeout) const {
  return HookClient()
      .post(server_ + "/hook?" + std::string(query), token_now(), json::write(payload), timeout)
      .is_success();
}

}  // namespace orvane::cli
