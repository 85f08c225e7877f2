/*
 * Binds the server's address with the configured keepalive and the thread counts that the
 * environment may set, and turns a port that is already taken into an error that tells the user
 * what to do.
 */
#include "cli/serve/listener.h"

#include <chrono>
#include <fmt/format.h>
#include <system_error>

#include "base/error.h"
#include "base/url.h"
#include "cli/settings/config.h"
#include "cli/settings/runtime_bounds.h"
#include "core/own_server.h"

namespace orvane::cli {

std::unique_ptr<http::Server> bind_listener(const Config& config, const ProcessEnv& env) {
  const RuntimeBounds bounds = runtime_bounds(env);
  http::ServerOptions options{.bind = config.bind,
                              .tcp_keepalive = std::chrono::seconds(config.tcp_keepalive_secs)};
  if (bounds.worker_threads) options.network_threads = *bounds.worker_threads;
  if (bounds.max_blocking_threads) options.most_workers = *bounds.max_blocking_threads;
  return in_context(
      [&] { return fmt::format("binding {}", config.bind); },
      [&] {
        try {
          return std::make_unique<http::Server>(options);
        } catch (const std::system_error& error) {
          // Other system errors leave unchanged, since advice about a taken port would mislead
          // there.
          if (error.code() != std::errc::address_in_use) throw;
          // An address that gives no URL skips this check. Where the check does not throw, the
          // general message below follows.
          if (const auto url = Url::parse(local_url_for_bind(config.bind).value_or(""))) refuse_strangers_server(*url);
          throw std::runtime_error(
              fmt::format("{}: end the program that has this port, or choose another one with `bind` in {}",
                          error.code().message(), config.file.native()));
        }
      });
}

}  // namespace orvane::cli
