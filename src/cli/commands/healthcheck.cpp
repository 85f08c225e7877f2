#include "cli/commands/healthcheck.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include "base/error.h"
#include "base/http_client.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/line/invocation.h"

namespace orvane::cli {
namespace {

Url remote_url(std::string_view text, std::string_view base_path) {
  std::optional<Url> url = Url::parse(text::trim(text));
  const bool is_base = url && (url->scheme == "http" || url->scheme == "https") &&
                       url->user.empty() && url->password.empty() && url->query.empty() &&
                       url->fragment.empty();
  const bool has_path = url && url->path != "/";
  const std::string path = normalise_base_path(has_path ? url->path : base_path);
  if (!is_base || (has_path && path.empty())) {
    throw std::runtime_error(
        "healthcheck --url must be an http:// or https:// base URL with a host and no credentials");
  }
  url->path = path + "/healthz";
  return *std::move(url);
}

Url local_url(std::string_view bind, std::string_view base_path) {
  bind = text::trim(bind);
  const std::size_t colon = bind.rfind(':');
  const bool has_port =
      colon != bind.npos && bind.find_first_not_of("0123456789", colon + 1) == bind.npos;
  std::optional<Url> url = Url::parse(fmt::format("http://{}", bind));
  if (!has_port || !url || url->port == 0)
    throw std::runtime_error("local healthcheck requires a bind address with a non-zero TCP port");
  if (url->host == "0.0.0.0") url->host = "127.0.0.1";
  if (url->host == "::") url->host = "::1";
  if (!is_ip_address(url->host) && url->host != "localhost") {
    throw std::runtime_error(
        "local healthcheck does not derive its target from a hostname in bind; use --url "
        "<base-url> to probe explicitly, or set bind to an IP literal or a wildcard address");
  }
  url->path = normalise_base_path(base_path) + "/healthz";
  return *std::move(url);
}

int run(const HealthcheckArgs& args, Invocation& invocation) {
  run_healthcheck(args, invocation.config.bind, invocation.config.base_path);
  return 0;
}

}  // namespace

Command healthcheck_command() {
  return Command::of<HealthcheckArgs>(
             "healthcheck", run,
             {
                 option<&HealthcheckArgs::url>("url"),
                 option<&HealthcheckArgs::timeout_ms>("timeout_ms")
                     .at_least(1)
                     .from("ORVANE_HEALTHCHECK_TIMEOUT_MS"),
             })
      .needs(Preparation::configuration);
}

void run_healthcheck(const HealthcheckArgs& args, std::string_view bind,
                     std::string_view base_path) {
  const Url url = args.url ? remote_url(*args.url, base_path) : local_url(bind, base_path);
  // A day stands for every longer time: more could not be added to a clock.
  const std::chrono::milliseconds timeout(std::min<std::uint64_t>(args.timeout_ms, 86'400'000));
  http::Client::Response response;
  try {
    response = http::Client().send({.url = url, .timeout = timeout});
  } catch (const http::ClientError& error) {
    if (error.kind() == http::ClientError::Kind::timed_out)
      throw std::runtime_error("healthcheck timed out");
    std::throw_with_nested(Context("GET " + url.text()));
  }
  if (!response.is_success())
    throw std::runtime_error("GET /healthz returned " + http::status_text(response.status));
}

}  // namespace orvane::cli
