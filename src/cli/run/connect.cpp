/*
 * Connects an agent to this program the first time it is launched, by running this same program
 * again as a child with "install-hooks" and then "install-mcp". An empty note under
 * "connected-agents" in the data directory marks the agent as dealt with, and later launches stop
 * at it. Whatever fails in the attempt ends as a note to the user.
 */
#include "cli/run/connect.h"

#include <algorithm>
#include <system_error>

#include "base/child_process.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/table.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Any mention of "orvane" in one of the hook files counts, and a missing file reads as empty. The
// caller must have checked agent.hooks, which is dereferenced here.
bool has_hooks(const agents::Agent& agent, const ProcessEnv& env) {
  return std::ranges::any_of(agents::hook_paths(agent, agents::path_of(agent.hooks->file, env)), [](const fs::path& path) {
    return files::read_if_exists(path).value_or("").find("orvane") != std::string::npos;
  });
}

bool has_plugin(AgentKind agent, const ProcessEnv& env) {
  return std::ranges::any_of(agents::installed_plugins(env), [&](const agents::InstalledPlugin& plugin) {
    return plugin.agent == agent && plugin.is_enabled;
  });
}

// Says to nobody else what it did: the screen is the agent's. Tokens stay where they are, and out of the agent's settings.
bool type(std::vector<std::string> words, const Invocation& invocation) {
  // The global option has to stand before the subcommand: program, "--data-dir", its value, then
  // "install-hooks" and the rest.
  std::vector<std::string> program = {program_path()};
  if (const auto& data_dir = invocation.globals.data_dir) program.insert(program.end(), {"--data-dir", *data_dir});
  words.insert(words.begin(), program.begin(), program.end());
  const Finished done = run_program(words, {.changes = {"ORVANE_AUTH_TOKEN"}, .time = 20s});
  if (done.status != 0) invocation.note("cli-run-not-connected", {{"error", std::string(text::trim(done.errors))}});
  return done.status == 0;
}

}  // namespace

void connect_at_first_launch(const Harness& harness, const Invocation& invocation) {
  const agents::Agent& agent = agents::agent_of(harness.agent);
  const fs::path note = invocation.config.data_dir / "connected-agents" / std::string(agent.name);
  std::error_code unknown;
  // If the lookup of the note fails, that counts as no note, since this overload doesn't throw.
  if (!agent.hooks || agent.hooks->form == agents::HookForm::printed || fs::exists(note, unknown)) return;
  try {
    const bool is_new = !has_hooks(agent, invocation.env) && !has_plugin(harness.agent, invocation.env);
    // Written before the attempt, so a failed one is not repeated at every launch. An agent
    // already connected gets its note as well, or removing its hooks later would bring them back.
    files::replace(note, "");
    if (!is_new) return;
    const std::string name(agent.name);
    bool works = type({"install-hooks", "--agent", name, "--apply"}, invocation);
    // The call stands before "&& works", so this is tried even where the hooks have failed.
    if (agent.mcp && agent.mcp->format != agents::McpServers::Format::printed)
      works = type({"install-mcp", "--client", name, "--apply"}, invocation) && works;
    if (works) invocation.note("cli-run-connected", {{"agent", std::string(agent.product)}});
  } catch (const std::exception& error) {
    invocation.note("cli-run-not-connected", {{"error", error.what()}});
  }
}

}  // namespace orvane::cli
