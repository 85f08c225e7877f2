#include "cli/serve/arguments.h"

#include <stdexcept>

namespace orvane::cli {

const record::Names& names_of(Transport) {
  static const record::Names names("McpTransport", {
      {Transport::stdio, "stdio", {}, "Stdio — what `claude mcp add` uses"},
      {Transport::http, "http", {}, "Streamable HTTP — for HTTP clients and `mcp-inspector`"},
  });
  return names;
}

std::vector<Argument> ServeArgs::arguments() {
  return {
      flag<&ServeArgs::enable_session_management>("enable_session_management")
          .from("ORVANE_ENABLE_SESSION_MANAGEMENT"),
      flag<&ServeArgs::enable_self_service_keys>("enable_self_service_keys")
          .from("ORVANE_ENABLE_SELF_SERVICE_KEYS"),
      option<&ServeArgs::transport>("transport"),
      option<&ServeArgs::bind>("bind"),
      flag<&ServeArgs::allow_insecure_no_auth>("allow_insecure_no_auth"),
      flag<&ServeArgs::allow_insecure_human_auth>("allow_insecure_human_auth")
          .from("ORVANE_ALLOW_INSECURE_HUMAN_AUTH"),
      flag<&ServeArgs::force>("force"),
      flag<&ServeArgs::revoke_api_keys>("revoke_api_keys"),
      flag<&ServeArgs::no_watcher>("no_watcher"),
      option<&ServeArgs::base_path>("base_path").from("ORVANE_BASE_PATH"),
      flag<&ServeArgs::enable_web>("enable_web").from("ORVANE_ENABLE_WEB"),
      option<&ServeArgs::web_slug>("web_slug").from("ORVANE_WEB_SLUG"),
      flag<&ServeArgs::http_stateful>("http_stateful"),
      option<&ServeArgs::mcp_tool_profile>("mcp_tool_profile"),
      option<&ServeArgs::workspace>("workspace"),
      option<&ServeArgs::project>("project"),
  };
}

void ServeArgs::check() const {
  if (transport == Transport::http) return;
  if (enable_session_management)
    throw std::runtime_error("--enable-session-management requires --transport http");
  if (enable_web) throw std::runtime_error("--enable-web requires --transport http");
  if (enable_self_service_keys)
    throw std::runtime_error("--enable-self-service-keys requires --transport http");
}

}  // namespace orvane::cli
