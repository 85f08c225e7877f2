// `orvane healthcheck`: whether a server is alive, for containers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "cli/line/command.h"

namespace orvane::cli {

Command healthcheck_command();

struct HealthcheckArgs {
  std::optional<std::string> url{};
  std::uint64_t timeout_ms = 3000;
};

// Returns when `GET /healthz` answers with success in time, and throws otherwise. Without a URL,
// the server is the one that `bind` and `base_path` of this machine's configuration describe.
void run_healthcheck(const HealthcheckArgs& args, std::string_view bind,
                     std::string_view base_path);

}  // namespace orvane::cli
