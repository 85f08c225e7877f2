/*
 * Looks for signs that an agent is present on this machine and reports the strongest one with its
 * path. find_agents goes through the table and asks find_agent about each row that has signs. That
 * tries the agent's folder, then its MCP settings file, then its program on PATH, and stops at the
 * first hit.
 */
#include "cli/agents/presence.h"

#include <unistd.h>

#include "base/text.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

std::optional<FoundAgent> find_agent(const Agent& agent, const ProcessEnv& env) {
  // Takes the errors of the file checks, so a place that can't be looked at counts as absent
  // instead of throwing.
  std::error_code unknown;
  fs::path folder = path_of(agent.signs->folder, env);
  // The other folder is tried only when the first is missing; if both exist, the first wins.
  if (const auto& other = agent.signs->other_folder; other && !fs::is_directory(folder, unknown))
    folder = path_of(*other, env);
  if (fs::is_directory(folder, unknown))
    return FoundAgent{&agent, agent.signs->has_sessions ? Sign::session_store : Sign::config_dir,
                      folder};
  if (agent.mcp && agent.mcp->format != McpServers::Format::printed)
    if (const fs::path settings = path_of(agent.mcp->file, env);
        fs::is_regular_file(settings, unknown))
      return FoundAgent{&agent, Sign::mcp_config, settings};
  // It was installed a moment ago, and never started.
  if (const auto program = find_program(agent.signs->program, env))
    return FoundAgent{&agent, Sign::program, *program};
  return std::nullopt;
}

}  // namespace

// The argument's value isn't read; its type picks the overload.
const record::Names& names_of(Sign) {
  using enum Sign;
  static const record::Names names("Sign", {{session_store, "session_store"},
                                            {config_dir, "config_dir"},
                                            {mcp_config, "mcp_config"},
                                            {program, "program"}});
  return names;
}

std::optional<fs::path> find_program(std::string_view name, const ProcessEnv& env) {
  const auto is_program = [](const fs::path& path) {
    std::error_code unknown;
    // Directories usually pass X_OK too, hence the check for a regular file.
    return fs::is_regular_file(path, unknown) && ::access(path.c_str(), X_OK) == 0;
  };
  // A name with a slash is a path already and isn't looked for on PATH, as in a shell.
  if (name.find('/') != name.npos) return is_program(name) ? std::optional<fs::path>(name) : std::nullopt;
  const std::string folders = env.var("PATH").value_or("");
  for (const std::string_view folder : text::split(folders, ':')) {
    // An empty part of PATH means the current folder to a shell; here it is skipped.
    if (name.empty() || folder.empty()) continue;
    if (fs::path program = fs::path(folder) / name; is_program(program)) return program;
  }
  return std::nullopt;
}

std::vector<FoundAgent> find_agents(const ProcessEnv& env) {
  std::vector<FoundAgent> found;
  for (const Agent& agent : all()) {
    // find_agent reads `signs` without a check, so rows that have none must stop here.
    if (!agent.signs) continue;
    try {
      if (auto present = find_agent(agent, env)) found.push_back(std::move(*present));
    } catch (const std::exception&) {  // nobody knows where it would be
    }
  }
  return found;
}

}  // namespace orvane::cli::agents
