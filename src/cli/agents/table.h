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
    omp_data,  // the same for what is no setting
    data,      // orvane's own data directory
  };

  std::string_view file;        // in the folder
  std::string_view folder{};    // ".codex"
  std::string_view variable{};  // of the agent: names another folder in the place of this one
  Root root = Root::home;
};

// Throws ConfigError when the user has no home.
std::filesystem::path path_of(const Place& place, const ProcessEnv& env,
                              const std::filesystem::path& data_dir = {});

// --- Hooks ---------------------------------------------------------------------------------------

enum class HookForm {
  // An object with a member for each event, which holds a list of:
  matcher_groups,    // {"matcher": "", "hooks": [handler]}
  groups,            // {"hooks": [handler]}
  tool_groups,       // matcher_groups for events of tools, the handler alone for all others
  matched_handlers,  // the handler with "matcher": ""
  handlers,          // the handler alone
  // The same in each JSON file of a folder. Somebody else makes these files.
  handlers_in_folder,
  // One list with the handlers of all events.
  list,

  // A folder with a script for each event, named after it.
  scripts,
  // A file that nobody but its user may change: people are shown what to put there.
  printed,
  // Code that the agent loads.
  plugin,
};

struct Hooks {
  HookForm form;
  Place file{};
  // For the working directory alone, where the agent knows such hooks.
  std::optional<Place> local_file{};
  // As the agent names them, in the order in which they are written. HookEvent knows them all.
  std::string_view events{};
  // Leads from the document to the events, or to the list.
  std::string_view at = "hooks";
  // As JSON; as text, where it is only printed. hook_document.h fills in what stands in braces.
  std::string_view handler =
      R"({"type": "command", "command": "{command}", "timeout": "{timeout}"})";
  // Seconds that the agent shall give a hook, where it should not go by its own idea.
  int (*timeout)(HookEvent event) = nullptr;
  // Members that the document must have, as JSON. Its user's own values stay. A text names the form
  // of the file: one with another text is not touched.
  std::string_view beside{};
  // A file beside it whose hooks for our events would count no more.
  std::string_view hides{};
  // One event that the agent does not know switches off all its hooks.
  bool refuses_unknown_events = false;
  // Where a plug-in of orvane's for the agent would be. It reports everything but calls of tools.
  std::optional<Place> plugin{};
  // Hooks run without a home in their environment.
  bool needs_absolute_paths = false;
  // When a turn ends, hooks learn what the agent has said last.
  bool tells_answers = false;
  // Prompts need not be captured: nothing else comes and goes with them.
  bool can_skip_prompts = false;
};

// --- MCP servers ---------------------------------------------------------------------------------

struct McpServers {
  // Settings of the third kind are changed by their user alone.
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
  // A repository publishes the file: no token may stand there.
  bool is_published = false;
  // Plain HTTP is taken for servers on this machine alone.
  bool needs_https = false;
  // What the client takes for a server's name, as an expression and for people.
  std::string_view name_form = ".+";
  std::string_view name_rule = "MCP server names must not be empty";
};

// --- Signs of an agent ---------------------------------------------------------------------------

// By what `setup` sees that the agent is used here. Its MCP settings are a sign as well.
struct Signs {
  std::string_view program{};  // where no other program has the name
  Place folder{};              // that the agent makes by itself
  bool has_sessions = true;    // in that folder
  std::optional<Place> other_folder{};  // where it keeps things elsewhere
  std::string_view sessions_variable{};  // names another folder for them alone
};

// --- Agents --------------------------------------------------------------------------------------

struct Agent {
  std::string_view name;  // as people type it
  std::vector<std::string_view> aliases{};
  std::string_view product;  // "Claude Code"
  AgentKind kind;            // as its events name it
  std::optional<Hooks> hooks{};
  std::optional<McpServers> mcp{};
  std::optional<Signs> signs{};  // nothing: it is connected only by name
  // Its JSON settings may have comments, and a comma behind the last member. Others drop the whole
  // file for one of them, and with it all hooks.
  bool takes_comments = false;
};

std::span<const Agent> all();
// The first row of those whose events bear that name. Agents to which nothing connects have one that says no more.
const Agent& agent_of(AgentKind kind);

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
