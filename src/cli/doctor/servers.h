// The servers that a machine's settings name, asked all at once.
#pragma once

#include <filesystem>
#include <future>
#include <map>
#include <optional>
#include <string>

#include "cli/doctor/diagnosis.h"
#include "cli/server/client.h"

namespace orvane::cli {

struct ServerState {
  bool answers = false;  // as orvane does
  std::string reason{};  // else, where something else answers
  std::optional<Identity> identity{};
  bool refuses_token = false;
};

// Whoever wants to know of several asks for all of them first: none gets more time than until
// `end`.
class Servers {
 public:
  Servers(const Localizer& localizer, Deadline end) : localizer_(localizer), end_(end) {}

  // Asks in the background; `state` waits for the answer.
  void ask(const std::string& url, const Credential& credential = {});
  const ServerState& state(const std::string& url, const Credential& credential = {});

 private:
  const Localizer localizer_;
  const Deadline end_;
  std::map<std::pair<std::string, Credential>, std::shared_future<ServerState>> asked_;
};

// What starts the server of this machine, for whoever has to type it.
std::string start_command(const Invocation& invocation);

// What stops the server that uses the data directory. Empty where there is no telling.
std::string stop_command(const Invocation& invocation);

// What to do with a damaged database, the folder `database`.
void tell_damage(const std::string& damage, const std::filesystem::path& database, Findings& findings,
                 const Invocation& invocation);

// The server that this machine's settings lead to, without a token. Every agent's is compared with
// it.
std::string own_server_url(const Config& config);

// Settings of config.toml that nobody reads, for the place where they stand.
void check_settings(Findings& findings, const Invocation& invocation);

// The data directory of the server that answers for this machine's, though it is not that; nothing
// where it is, or where nobody can tell.
std::optional<std::filesystem::path> other_data(const Invocation& invocation);
// What to do about it.
std::string advice_on_other_data(const std::filesystem::path& other, const Invocation& invocation);

// The configured server: whether it is there, and takes our tokens.
void check_server(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation);

}  // namespace orvane::cli
