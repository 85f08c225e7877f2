// The servers that a machine's settings name, asked all at once.
#pragma once

#include <future>
#include <map>
#include <string>

#include "cli/doctor/diagnosis.h"
#include "cli/server_client.h"

namespace orvane::cli {

struct ServerState {
  bool answers = false;  // as orvane does
  std::string reason{};  // else, where something else answers
  std::optional<Identity> identity{};
  bool refuses_token = false;
};

class Servers {
 public:
  explicit Servers(const Localizer& localizer) : localizer_(localizer) {}

  // Asks in the background; `state` waits for the answer.
  void ask(const std::string& url, const std::string& token = "");
  const ServerState& state(const std::string& url, const std::string& token = "");

 private:
  const Localizer localizer_;
  std::map<std::pair<std::string, std::string>, std::shared_future<ServerState>> asked_;
};

// What starts the server of this machine, for whoever has to type it.
std::string start_command(const Invocation& invocation);

// The configured server: whether it is there, and takes our tokens.
void check_server(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation);

}  // namespace orvane::cli
