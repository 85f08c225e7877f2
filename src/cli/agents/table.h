// The programs that orvane connects to, and all in which they differ: a row for each. Printing,
// installing, `setup`, `doctor`, `run`, backups and `uninstall` read it. Adding an agent is adding
// a row; only a form that no other agent has needs code of its own.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::cli::agents {

// --- Where an agent keeps a file -----------------------------------------------------------------

struct Place {
  // What `folder` lies in.
  enum class Root {
    home,
    here,      // the working directory
    checkout,  // the repository around it, or itself
    omp,       // the folder of a profile of Oh My Pi
  };

  std::string_view file;        // in the folder
  std::string_view folder{};    // ".codex"
  std::string_view variable{};  // of the agent: names another folder in the place of this one
  Root root = Root::home;
};

// Throws ConfigError when the user has no home.
std::filesystem::path path_of(const Place& place, const ProcessEnv& env);

// --- Hooks ---------------------------------------------------------------------------------------

enum class HookForm {
  // A JSON object with a member for each event, which holds a list of:
  matcher_groups,    // {"matcher": "", "hooks": [handler]}
  groups,            // {"hooks": [handler]}
  matched_handlers,  // the handler with "matcher": ""
  handlers,          // the handler alone
  // Forms of one agent each:
  antigravity,
  cline,
  dsh,
  hermes,
  kimi,
  kiro_agents,
  kiro_document,
  pool,
  zcode,
  zero,
  // Code that the agent loads:
  plugin,
};

struct Hooks {
  HookForm form;
  Place file;
  // As the agent names them, in the order in which they are written. HookEvent knows them all.
  std::string_view events{};
  // Leads from the document to the events.
  std::string_view at = "hooks";
  // Seconds that the agent shall give a hook, where it should not go by its own idea.
  int (*timeout)(HookEvent event) = nullptr;
  // Members that the document must have beside them, as JSON.
  std::string_view beside{};
};

// --- MCP servers ---------------------------------------------------------------------------------

struct McpServers {
  enum class Format { json, toml, printed };

  int position;  // in the list of clients that people are shown
  Format format = Format::json;
  Place file{};
  std::string_view at = "mcpServers";  // leads to the servers: "mcp.servers"
  // The entry as JSON, by HTTP and with `orvane mcp-bridge`. mcp_entry.h fills in what stands in
  // braces.
  std::string_view http{};
  std::string_view bridge{};
  // The dialect of tool schemas that the agent's models need.
  std::string_view flavor{};
};

// --- Agents --------------------------------------------------------------------------------------

struct Agent {
  std::string_view name;  // as people type it
  std::vector<std::string_view> aliases{};
  std::string_view product;  // "Claude Code"
  AgentKind kind;            // as its events name it
  std::optional<Hooks> hooks{};
  std::optional<McpServers> mcp{};
};

std::span<const Agent> all();

// The values of `--agent` and `--client`: rows of the table that have hooks, or servers.
enum class HookAgent : int {};
enum class McpClient : int {};
const record::Names& names_of(HookAgent);
const record::Names& names_of(McpClient);

inline const Agent& agent_of(HookAgent agent) {
  return all()[static_cast<int>(agent)];
}
inline const Agent& agent_of(McpClient client) {
  return all()[static_cast<int>(client)];
}

}  // namespace orvane::cli::agents
