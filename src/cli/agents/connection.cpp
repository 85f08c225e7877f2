#include "cli/agents/connection.h"

#include "base/text.h"
#include "cli/agents/mcp_document.h"
#include "cli/server_client.h"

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
                          const std::optional<std::string>& token, const Invocation& invocation) {
  const Config& config = invocation.config;
  const ServerTarget configured =
      build_server_target(config.server_url, "", config.server_url_explicit, config.base_path);
  const std::string own = configured.origin + configured.base_path;
  Connection connection{.url = server_url ? server_of(*server_url) : own,
                        .token = token ? token : invocation.env.text("ORVANE_AUTH_TOKEN")};
  if (!server_url && !configured.configured) {
    const auto present = installed_server(agent, invocation.env);
    if (present && !present->empty()) connection.url = server_of(*present);
  }
  if (!connection.token && connection.url == own) connection.token = config.auth.bearer_token;
  return connection;
}

}  // namespace orvane::cli::agents
