// Where a hook's events go: through the spool to one server.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/process_env.h"
#include "cli/hook/spool.h"
#include "cli/server/credentials.h"
#include "cli/settings/server_profiles.h"
#include "core/settings.h"

namespace orvane::cli {

class Outbox {
 public:
  // `chosen` is the checkout's server. Else the one of the command line or the configuration is it.
  Outbox(const ChosenServer* chosen, std::string_view server_url,
         const std::optional<std::string>& token, const Config& config, const ProcessEnv& env);

  const std::string& server() const { return server_; }  // its URL, with the base path
  // For a request right now. Nobody can wait here for a new one.
  const std::string& token() const { return credential_.token; }

  std::filesystem::path queue() const { return spool::queue(data_dir_, server_, profile_); }

  // `query` is that of the server's route /hook. Returns what waits now. Throws when the event
  // can't be kept.
  spool::Waiting add(std::string_view query, const json::Value& payload) const;
  // Past the spool. Returns whether the server has the event.
  bool send(std::string_view query, const json::Value& payload,
            std::chrono::milliseconds timeout) const;

 private:
  std::filesystem::path data_dir_;
  std::string server_;
  Credential credential_;
  std::string profile_;
};

}  // namespace orvane::cli
