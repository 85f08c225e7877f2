#include "cli/harness/connect.h"

#include <algorithm>
#include <fmt/format.h>
#include <system_error>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_command.h"
#include "core/data_directory.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

bool has_hooks(const agents::Agent& agent, const fs::path& place) {
  return std::ranges::any_of(agents::hook_paths(agent, place), [&](const fs::path& path) {
    const auto settings = files::read_if_exists(path);
    return settings && !agents::installed_commands(agent, *settings).empty();
  });
}

bool has_plugin(AgentKind agent, const ProcessEnv& env) {
  return std::ranges::any_of(agents::installed_plugins(env), [&](const agents::InstalledPlugin& plugin) {
    return plugin.agent == agent && plugin.is_enabled;
  });
}

// Says to nobody else what it did: the screen is the agent's. Tokens stay where they are, and out of the agent's settings.
// Returns what went wrong.
std::optional<std::string> type(const std::vector<std::string>& words, const Invocation& invocation) {
  std::vector<std::string> command = own_words(invocation.globals);
  command.insert(command.end(), words.begin(), words.end());
  try {
    const Finished done = run_program(command, {.changes = {"ORVANE_AUTH_TOKEN"}, .time = 20s});
    if (done.status == 0) return std::nullopt;
    const std::string before = invocation.localizer.text("cli-error-report", {{"message", ""}});
    std::string_view error = text::trim(done.errors);
    if (error.starts_with(before)) error.remove_prefix(before.size());
    return std::string(error);
  } catch (const std::exception& error) {
    return error.what();
  }
}

class Connecting {
 public:
  Connecting(const agents::Agent& agent, const Invocation& invocation)
      : agent_(agent), invocation_(invocation), hooks_(agents::path_of(agent.hooks->file, invocation.env)) {
    if (agent.mcp && agent.mcp->format != agents::McpServers::Format::printed)
      servers_ = agents::path_of(agent.mcp->file, invocation.env);
    if (!agent.hooks->local_file) return;
    const fs::path local = agents::path_of(*agent.hooks->local_file, invocation.env);
    if (has_hooks(agent, local)) local_hooks_ = local;
  }

  // Whoever takes it out again is asked no second time. An agent with settings elsewhere is another one.
  fs::path note() const {
    const std::string places = digest::sha256_hex_of({hooks_.native(), servers_.native(), local_hooks_.native()});
    return invocation_.config.data_dir / data_directory::first_launches /
           fmt::format("{}-" ORVANE_VERSION "-{}", agent_.name, places.substr(0, 16));
  }

  void connect(std::string_view harness) const {
    const bool needs_hooks = !has_hooks(agent_, hooks_);
    const bool needs_servers = !servers_.empty() && !agents::installed_entry(agent_, invocation_.env);
    if (!needs_hooks && !needs_servers) return;
    const std::string typed(harness), name(agent_.name);
    const auto install = [&](const std::string& command, const std::string& option, std::string_view failure) {
      if (const auto error = type({command, option, name, "--apply"}, invocation_))
        invocation_.note(failure, {{"harness", typed}, {"error", *error}, {"agent", name}});
    };
    invocation_.note("cli-run-connecting", {{"harness", typed}});
    if (needs_servers) install("install-mcp", "--client", "cli-run-no-tools");
    if (needs_hooks && local_hooks_.empty()) install("install-hooks", "--agent", "cli-run-no-hooks");
    else if (needs_hooks)
      invocation_.note("cli-run-local-hooks",
                       {{"path", display_path(local_hooks_)}, {"agent", std::string(agent_.product)}});
  }

 private:
  const agents::Agent& agent_;
  const Invocation& invocation_;
  const fs::path hooks_;
  fs::path servers_;
  fs::path local_hooks_;  // for this directory alone
};

}  // namespace

bool is_connected(const agents::Agent& settings, const ProcessEnv& env) {
  try {
    return settings.hooks && (has_plugin(settings.kind, env) || has_hooks(settings, agents::path_of(settings.hooks->file, env)));
  } catch (const std::exception&) {  // nobody can say what its files mean
    return false;
  }
}

void connect_at_first_launch(const Harness& harness, const agents::Agent& settings, const Invocation& invocation) {
  if (!settings.hooks || settings.hooks->form == agents::HookForm::printed) return;
  try {
    const Connecting connecting(settings, invocation);
    const fs::path note = connecting.note();
    std::error_code unknown;
    if (fs::exists(note, unknown) || has_plugin(settings.kind, invocation.env)) return;
    files::replace(note, "");
    connecting.connect(harness.name);
  } catch (const std::exception& error) {  // about the agent's own files
    invocation.note("cli-run-no-hooks", {{"harness", std::string(harness.name)},
                                         {"error", error.what()},
                                         {"agent", std::string(settings.name)}});
  }
}

}  // namespace orvane::cli
