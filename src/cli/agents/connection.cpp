#include "cli/agents/connection.h"

#include "base/text.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_entry.h"
#include "cli/server/client.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli::agents {
namespace {

// "https://example.org/memory" for "https://example.org/memory/mcp?profile=core".
std::string server_of(std::string_view url) {
  url = text::trim(url);
  url = url.substr(0, url.find_first_of("?#"));
  const auto without = [&](std::string_view ending) {
    while (url.ends_with(ending)) url.remove_suffix(ending.size());
  };
  without("/");
  if (url.ends_with("/mcp")) url.remove_suffix(4);
  without("/");
  return std::string(url);
}

}  // namespace

Connection connection_for(const Agent& agent, const std::optional<std::string>& server_url,
                          const std::optional<std::string>& token, const Invocation& invocation,
                          const std::optional<std::string>& installed) {
  const Config& config = invocation.config;
  const ServerTarget configured =
      build_server_target(config.server_url, "", config.server_url_explicit, config.base_path);
  const std::string own = configured.origin + configured.base_path;
  const bool needs_token = !token && !config.auth.bearer_token;
  const auto present = (!server_url && !configured.configured) || needs_token
                           ? installed_entry(agent, invocation.env)
                           : std::nullopt;
  std::string present_url = present ? server_of(server_of_entry(*present).value_or("")) : "";
  if (present_url.empty()) present_url = installed.value_or("");

  Connection connection{.url = own};
  // Scripts leave variables unset. An address that leads nowhere would cost every event.
  if (server_url && !text::is_blank(*server_url))
    connection.url = normal_server_url(server_of(*server_url));
  else if (!configured.configured && !present_url.empty())
    connection.url = present_url;

  connection.is_own_server = connection.url == own;

  connection.token = token ? token : invocation.env.text("ORVANE_AUTH_TOKEN");
  if (!connection.token && connection.is_own_server && config.auth.bearer_token) {
    connection.token = config.auth.bearer_token;
    connection.is_token_kept = true;
  }
  if (!connection.token && present && connection.url == present_url)
    connection.token = token_of_entry(*present);
  return connection;
}

}  // namespace orvane::cli::agents
