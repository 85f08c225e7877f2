#include "cli/hook/outbox.h"

#include "base/text.h"
#include "cli/hook/delivery.h"
#include "cli/server/client.h"

namespace orvane::cli {

using namespace std::chrono_literals;

Outbox::Outbox(const ChosenServer* chosen, std::string_view server_url,
               const std::optional<std::string>& token, const Config& config, const ProcessEnv& env)
    : data_dir_(config.data_dir), profile_(chosen ? chosen->name : "") {
  const std::string_view url = text::trim(server_url);
  const std::string_view named = chosen ? chosen->token : token ? *token : std::string_view();
  const ServerTarget target = chosen        ? build_server_target(chosen->url, named, true)
                              : url.empty() ? configured_address(config)
                                            : build_server_target(url, named, true, config.base_path);
  server_ = target.url();
  credential_ = named.empty() ? credential_for(server_, Sender::agent, config, env, 0ms)
                              : Credential{Credential::Kind::named, std::string(named)};
}

spool::Waiting Outbox::add(std::string_view query, const json::Value& payload) const {
  spool::Entry entry{.url = server_ + "/hook?" + std::string(query), .body = json::write(payload)};
  // What this machine keeps is looked up when the event is sent.
  if (credential_ && !credential_.is_kept()) {
    entry.auth_mode = spool::AuthMode::token;
    entry.token = credential_.token;
  }
  if (!profile_.empty()) entry.profile = profile_;
  return spool::add(data_dir_, std::move(entry));
}

bool Outbox::send(std::string_view query, const json::Value& payload,
                  std::chrono::milliseconds timeout) const {
  return HookClient()
      .post(server_ + "/hook?" + std::string(query), token(), json::write(payload), timeout)
      .is_success();
}

}  // namespace orvane::cli
