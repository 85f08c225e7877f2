#pragma once

#include <memory>

#include "base/http_server.h"
#include "base/process_env.h"
#include "core/settings.h"

namespace orvane::cli {

// A server that has its address and takes no requests yet. Throws when somebody else has the
// address, and says so when that is another user of this machine.
std::unique_ptr<http::Server> bind_listener(const Config& config, const ProcessEnv& env);

}  // namespace orvane::cli
