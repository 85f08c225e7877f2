/*
 * Chooses the server and the credential with which an agent is to be connected. The address comes
 * from the caller, else from the configuration, else from what is installed already, else from the
 * configuration's default. The credential is chosen after it, because it depends on the address.
 */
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
  const ServerTarget configured = configured_address(invocation.config);
  Connection connection{.url = configured.url()};
  // Scripts leave variables unset. An address that leads nowhere would cost every event.
  const bool is_chosen = server_url && !text::is_blank(*server_url);
  std::optional<json::Value> present;
  std::string present_url = installed.value_or("");
  // The agent's own entry goes before `installed`, which stays only if there is no entry or no
  // address in it.
  const auto look_at_present = [&] {
    present = installed_entry(agent, invocation.env);
    const std::string url = present ? server_of(server_of_entry(*present).value_or("")) : "";
    if (!url.empty()) present_url = url;
  };
  if (is_chosen) {
    connection.url = normal_server_url(server_of(*server_url));
  } else if (!configured.configured) {
    look_at_present();
    if (!present_url.empty()) connection.url = present_url;
  }

  using Kind = Credential::Kind;
  // A token from the caller goes before all stored ones. A blank one counts as none.
  connection.credential =
      text::is_blank(token.value_or(""))
          ? credential_for(connection.url, Sender::agent, invocation.config, invocation.env)
          : Credential{Kind::named, *token};
  if (connection.credential) return connection;
  // With a chosen or configured address, the entry hasn't been read yet.
  if (!present) look_at_present();
  const auto found = present && connection.url == present_url ? token_of_entry(*present) : std::nullopt;
  if (found) connection.credential = {Kind::named, *found};
  return connection;
}

}  // namespace orvane::cli::agents
