/*
 * Ties the command line of the server to the fields of ServeArgs and refuses combinations that
 * can't work. arguments() gives the table that connects each name with a member, check() then
 * looks at the filled fields together, and check_origins looks at the list of CORS origins by
 * itself. Both checks throw at the first thing they find, with a message meant for the user.
 */
#include "cli/serve/arguments.h"

#include <fmt/format.h>

#include <filesystem>
#include <stdexcept>

namespace orvane::cli {

// The table is built at the first call and lives until the program ends, so the reference stays
// valid.
const record::Names& names_of(Transport) {
  static const record::Names names("McpTransport", {
      {Transport::stdio, "stdio", {}, "Stdio — what `claude mcp add` uses"},
      {Transport::http, "http", {}, "Streamable HTTP — for HTTP clients and `mcp-inspector`"},
  });
  return names;
}

// A new option needs a field in ServeArgs and a line here; its default is the field's initial
// value.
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
      flag<&ServeArgs::enable_api>("enable_api").from("ORVANE_ENABLE_API"),
      option<&ServeArgs::web_ui_dir>("web_ui_dir").from("ORVANE_WEB_UI_DIR"),
      option<&ServeArgs::web_slug>("web_slug").from("ORVANE_WEB_SLUG"),
      option<&ServeArgs::cors_allow_origin>("cors_allow_origin"),
      flag<&ServeArgs::http_stateful>("http_stateful"),
      option<&ServeArgs::mcp_tool_profile>("mcp_tool_profile"),
      option<&ServeArgs::workspace>("workspace"),
      option<&ServeArgs::project>("project"),
  };
}

// The web directory is looked at first, whatever the transport, so a missing index.html is told at
// the start and not at the first page.
void ServeArgs::check() const {
  if (web_ui_dir) {
    if (!enable_web) throw std::runtime_error("--web-ui-dir requires --enable-web");
    if (!std::filesystem::is_directory(*web_ui_dir))
      throw std::runtime_error("--web-ui-dir is not a directory: " + *web_ui_dir);
    if (!std::filesystem::is_regular_file(std::filesystem::path(*web_ui_dir) / "index.html"))
      throw std::runtime_error("--web-ui-dir is missing index.html: " + *web_ui_dir);
  }
  // What follows holds for stdio, which is also the default: --enable-web without --transport http
  // throws, although no transport was named.
  if (transport == Transport::http) return;
  if (enable_session_management)
    throw std::runtime_error("--enable-session-management requires --transport http");
  if (enable_web) throw std::runtime_error("--enable-web requires --transport http");
  if (enable_api) throw std::runtime_error("--enable-api requires --transport http");
  if (enable_self_service_keys)
    throw std::runtime_error("--enable-self-service-keys requires --transport http");
}

void check_origins(const std::vector<std::string>& origins) {
  for (const std::string& origin : origins) {
    if (origin == "*")
      throw std::runtime_error(
          "CORS origin `*` is not allowed: the CORS spec forbids credentials with a wildcard origin. Use explicit origins "
          "such as https://wiki.example.com");
    if (!origin.starts_with("http://") && !origin.starts_with("https://"))
      throw std::runtime_error(fmt::format(
          "CORS origin `{}` is missing a scheme. Each entry must start with http:// or https://", origin));
    // The suggestion drops all slashes at the end, so two of them are cut as well as one.
    if (origin.ends_with('/'))
      throw std::runtime_error(
          fmt::format("CORS origin `{}` has a trailing slash. Browser origins never carry a trailing slash — use `{}` instead",
                      origin, origin.substr(0, origin.find_last_not_of('/') + 1)));
  }
}

}  // namespace orvane::cli
