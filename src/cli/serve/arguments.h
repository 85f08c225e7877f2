// What `orvane serve` is told on its command line.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "cli/line/command.h"
#include "core/project_names.h"
#include "mcp/tools.h"

namespace orvane::cli {

enum class Transport { stdio, http };
const record::Names& names_of(Transport);

struct ServeArgs {
  bool enable_session_management = false;
  bool enable_self_service_keys = false;
  Transport transport = Transport::stdio;
  std::optional<std::string> bind;
  bool allow_insecure_no_auth = false;
  bool allow_insecure_human_auth = false;
  bool force = false;
  bool revoke_api_keys = false;
  bool no_watcher = false;
  std::optional<std::string> base_path;
  bool enable_web = false;
  bool enable_api = false;
  std::optional<std::string> web_ui_dir;
  std::string web_slug = "/web";
  std::vector<std::string> cors_allow_origin;
  bool http_stateful = false;
  std::optional<mcp::ToolProfile> mcp_tool_profile;
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};

  static std::vector<Argument> arguments();
  // Throws where two of them don't go together.
  void check() const;
};

// Sites whose pages may call the JSON API. Throws for the first that no browser would send as its origin.
void check_origins(const std::vector<std::string>& origins);

}  // namespace orvane::cli
