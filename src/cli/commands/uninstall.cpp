/*
 * Finds what orvane has left in the files of agents and takes it out, together with its user
 * service, tokens and, on request, its data. The plan is printed in each run, and without `apply`
 * the run ends there. Otherwise the order matters: first the service, then the agents' own
 * commands, then the files, and last the tokens and the data. If a file cannot be cleaned, the run
 * ends with 1 before the tokens are touched, so what is left keeps working and a later run can
 * finish.
 */
#include "cli/commands/uninstall.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <iostream>
#include <optional>
#include <string>
#include <vector>

#include "base/child_process.h"
#include "base/error.h"
#include "base/files.h"
#include "base/jsonc.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/traces.h"
#include "cli/checkout/checkout.h"
#include "cli/commands/console.h"
#include "cli/commands/memory_lock.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/server/credentials.h"
#include "cli/server/serve_lock.h"
#include "cli/server/user_service.h"
#include "cli/settings/config.h"
#include "cli/settings/server_profiles.h"
#include "core/data_directory.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Concern;
using agents::Trace;
using agents::Traces;

// `only` and `config_file` narrow the run: with either of them the agents' commands and the user
// service are left out, whatever else is given.
struct UninstallArgs {
  bool apply = false;
  bool purge_data = false;
  std::optional<Concern> only;
  std::optional<std::string> mcp_name;
  std::optional<std::string> mcp_url;
  bool yes = false;
  std::optional<std::string> profile;
  std::optional<fs::path> config_file;
};

// --- What there is to remove ---------------------------------------------------------------------

agents::TraceChoice choice_of(const UninstallArgs& args, const Config& config) {
  const ServerTarget server =
      build_server_target(config.server_url, "", config.server_url_explicit, config.base_path);
  // Two addresses are looked for by default, the standard one and the configured one, as entries
  // may have been written for either.
  std::vector<std::string> urls = {std::string(default_server_url) + "/mcp",
                                   server.origin + server.base_path + "/mcp"};
  // A given address replaces both. Slashes at the end are dropped and `/mcp` is added where it is
  // lacking, so `host/`, `host/mcp` and `host/mcp/` all become `host/mcp`.
  if (args.mcp_url) {
    std::string url(text::trim(*args.mcp_url));
    while (url.ends_with('/')) url.pop_back();
    urls = {url.ends_with("/mcp") ? url : url + "/mcp"};
  }
  return {.data_dir = config.data_dir,
          .only = args.only,
          .mcp_urls = std::move(urls),
          .is_exact = args.mcp_url.has_value(),
          .entry_name = args.mcp_name,
          .omp_profile = args.profile,
          .file = args.config_file ? std::optional(files::absolutize(*args.config_file))
                                   : std::nullopt};
}

// Settings that cannot be read or parsed count as not linked, so a broken file of this agent does
// not stop the uninstall.
bool is_linked_to_openclaw(const ProcessEnv& env) {
  const agents::Agent& openclaw = agents::agent_of(record::parse<agents::McpClient>("openclaw"));
  try {
    const jsonc::Document settings(read_settings_file(agents::path_of(openclaw.mcp->file, env)));
    return settings.find({"plugins", "entries", "orvane"});
  } catch (const std::exception&) {
    return false;
  }
}

// Agents that have our plug-in from a marketplace, or have linked it, take it out themselves.
std::vector<std::vector<std::string>> commands_of_agents(const ProcessEnv& env) {
  // Each installed plug-in gives two commands, the plug-in before its marketplace. For Codex these
  // are `codex plugin remove` with the id and `codex plugin marketplace remove orvane`; for the
  // other agent the first verb is `uninstall`. With the plug-in in both there are four.
  std::vector<std::vector<std::string>> commands;
  for (const agents::InstalledPlugin& plugin : agents::installed_plugins(env)) {
    const bool is_codex = plugin.agent == AgentKind::codex;
    const std::string program = is_codex ? "codex" : "claude";
    commands.push_back(
        {program, "plugin", is_codex ? "remove" : "uninstall", std::string(agents::plugin_id)});
    commands.push_back({program, "plugin", "marketplace", "remove", "orvane"});
  }
  if (is_linked_to_openclaw(env)) {
    commands.push_back({"openclaw", "plugins", "uninstall", "orvane", "--force"});
    // This unsets the entry that `is_linked_to_openclaw` looks for. While it stays, each later run
    // plans these two commands again.
    commands.push_back({"openclaw", "config", "unset", "plugins.entries.orvane"});
  }
  return commands;
}

// The plan and the purge both take their paths from here, so a kind of content added to this list
// is announced as well as deleted.
std::vector<fs::path> data_in(const fs::path& data_dir) {
  using enum data_directory::Content;
  return data_directory::find(data_dir,
                              {memory, on_its_way, bearings, told_before, unfinished, can_be_fetched});
}

// --- Removing it ---------------------------------------------------------------------------------

// Those that only held what is gone now.
void remove_empty_directories(fs::path directory, const ProcessEnv& env) {
  // The climb ends at the home and at the working directory, even if they are empty. Without a
  // home, the root takes its place.
  const fs::path home = files::normalize(env.home().value_or("/"));
  const fs::path here = working_directory(env).value_or(home);
  std::error_code not_empty;
  // Climbs as long as the directory is empty and can be removed. If `hooks` in `~/.tool` was all
  // there was, both go and the home stays. `has_relative_path` is false for a root, which ends the
  // climb there. Errors end it silently, as a leftover directory is no reason to fail.
  while (directory != home && directory != here && directory.has_relative_path() &&
         fs::is_empty(directory, not_empty) && fs::remove(directory, not_empty))
    directory = directory.parent_path();
}

void remove(const Trace& trace, const Invocation& invocation) {
  if (!fs::exists(trace.path)) return;  // its agent has removed it, or somebody else
  // Read anew and not taken over from the plan, because the agents' commands have run in between
  // and may have changed the file. If nothing of ours is in it any more, it is left as it is.
  const Trace::Rest rest = trace.rest(read_settings_file(trace.path));
  if (rest.removed.empty()) return;
  if (rest.text) {
    // Something of the user remains, so the file is rewritten and not deleted. The remaining text
    // is worked out again from what `change_settings_file` hands over, not from the text read
    // above.
    const SettingsChange change = change_settings_file(
        trace.path, [&](const std::string& text) { return trace.rest(text).text.value_or(""); },
        {.backups = trace.backups});
    write_stdout(change.line(trace.path) + "\n");
    return;
  }
  // Nothing else was in the file, so it goes, and its copies after it. If the file cannot be
  // deleted, the exception leaves the copies in place.
  in_context("deleting " + display_path(trace.path), [&] {
    fs::remove(trace.path);
    for (const fs::path& copy : rest.copies) fs::remove(copy);
  });
  invocation.say("cli-uninstall-deleted", {{"path", display_path(trace.path)}});
  remove_empty_directories(trace.path.parent_path(), invocation.env);
}

// One file that refuses keeps no other. Returns how many did.
std::int64_t remove_all(const std::vector<Trace>& traces, const Invocation& invocation) {
  std::int64_t kept = 0;
  for (const Trace& trace : traces) {
    try {
      remove(trace, invocation);
    } catch (const std::exception& error) {
      ++kept;
      write_stdout(terminal_safe_line("✗ " + describe(error)) + "\n");
    }
  }
  return kept;
}

// A failure here is only noted: it neither stops the run nor counts towards its exit code, and
// `remove_all` still goes through the files afterwards. A program that ran and failed is reported
// with its error output, one that could not be run with the exception.
void run_agent(const std::vector<std::string>& command, const Invocation& invocation) {
  const std::string shown = fmt::to_string(fmt::join(command, " "));
  try {
    const Finished finished = run_program(command, {.time = std::chrono::minutes(2)});
    if (finished.status == 0)
      write_stdout("✓ " + shown + "\n");
    else
      invocation.note("cli-uninstall-program-failed",
                      {{"command", shown}, {"reason", std::string(text::trim(finished.errors))}});
  } catch (const std::exception& error) {
    invocation.note("cli-uninstall-program-missing",
                    {{"command", shown}, {"reason", describe(error)}});
  }
}

// A bridge that stays goes on with the token of the hooks.
bool has_bridge(const UninstallArgs& args, const ProcessEnv& env) {
  // Looks at what is installed at the time of the call. `run` asks after the files are done, so
  // only bridges that have stayed are found.
  const std::string name = args.mcp_name.value_or(std::string(agents::usual_entry_name));
  return std::ranges::any_of(agents::all(), [&](const agents::Agent& client) {
    const auto entry = agents::installed_entry(client, env, name);
    return entry && agents::is_own_bridge(*entry);
  });
}

// --- The command ---------------------------------------------------------------------------------

void print_plan(const Traces& traces, const std::vector<std::vector<std::string>>& commands,
                const std::optional<UserService>& service, const UninstallArgs& args,
                const Invocation& invocation) {
  for (const Trace& trace : traces.files) {
    // The same calculation as in `remove`. Text that remains means the file will be edited, none
    // means it will be deleted. An exception from reading is not caught here and ends the run
    // before anything has changed.
    const Trace::Rest rest = trace.rest(read_settings_file(trace.path));
    invocation.say(rest.text ? "cli-uninstall-would-remove" : "cli-uninstall-would-delete",
                   {{"path", display_path(trace.path)},
                    {"parts", fmt::to_string(fmt::join(rest.removed, ", "))}});
  }
  if (traces.files.empty()) invocation.say("cli-uninstall-nothing");
  for (const fs::path& path : traces.by_hand)
    invocation.say("cli-uninstall-by-hand", {{"path", display_path(path)}});
  for (const auto& command : commands)
    invocation.say("cli-uninstall-would-run",
                   {{"command", fmt::to_string(fmt::join(command, " "))}});
  // A service that is not ours gets a line too, but `run` leaves it alone. A missing one is passed
  // over.
  if (service && service->unit() != UserService::Unit::missing)
    invocation.say(service->unit() == UserService::Unit::ours ? "cli-uninstall-would-end-service"
                                                              : "cli-uninstall-foreign-service",
                   {{"path", display_path(service->path())}});
  if (!args.config_file)
    invocation.say("cli-uninstall-other-checkouts");
  if (args.purge_data)
    for (const fs::path& path : data_in(invocation.config.data_dir))
      invocation.say("cli-uninstall-would-purge", {{"path", display_path(path)}});
}

bool is_confirmed(const Invocation& invocation) {
  // The question goes to stderr, so redirected output does not hide it. At the end of input the
  // answer stays empty, and `is_yes` judges that.
  std::fputs((invocation.localizer.text("cli-uninstall-proceed") + " ").c_str(), stderr);
  std::string answer;
  std::getline(std::cin, answer);
  return is_yes(answer);
}

int run(const UninstallArgs& args, Invocation& invocation) {
  const Config& config = invocation.config;
  const agents::TraceChoice choice = choice_of(args, config);
  const Traces traces = agents::find_traces(choice, invocation.env);
  // With `only` set to the hooks, `takes_all` is false while `takes_hooks` can still be true, so
  // tokens may go but the service and first launches stay. With `config_file` both are false and
  // only traces are removed.
  const bool takes_all = !args.only && !args.config_file;
  const bool takes_hooks = choice.takes(Concern::hooks) && !args.config_file;
  const auto commands =
      !takes_all ? std::vector<std::vector<std::string>>() : commands_of_agents(invocation.env);
  const auto service = !takes_all ? std::nullopt : std::optional<UserService>(invocation.env);
  const bool has_service = service && service->unit() == UserService::Unit::ours;
  print_plan(traces, commands, service, args, invocation);
  if (!args.apply) {
    invocation.say("cli-uninstall-dry-run");
    return 0;
  }
  // They may be left over where an earlier run could not finish.
  const std::optional<fs::path>& own_token = config.auth.bearer_token_file;
  const bool has_tokens = takes_hooks && (has_keys(config.data_dir) ||
                                          has_server_tokens(config.data_dir, own_token));
  // By them `orvane run` would take the agents for connected.
  const fs::path first_launches = config.data_dir / data_directory::first_launches;
  const bool has_launches = takes_all && fs::exists(first_launches);
  // Nothing to do means no question either. `purge_data` goes on even where no trace is left,
  // since the data can outlive the agents' entries.
  if (traces.files.empty() && commands.empty() && !has_service && !has_tokens && !has_launches && !args.purge_data)
    return 0;
  // Asked only if somebody sits at a terminal. With input from a pipe, `apply` is enough.
  if (!args.yes && is_terminal(stdin) && !is_confirmed(invocation)) {
    invocation.say("cli-uninstall-aborted");
    return 0;
  }
  // Comes before the lock below, which is for the same data.
  if (has_service) {  // its server uses the data too
    service->remove();
    invocation.say("cli-uninstall-ended-service", {{"path", display_path(service->path())}});
  }
  // Held until `run` returns, so it covers the deletion at the end. It is taken before the agents
  // are touched: if that throws, their files are still as they were.
  const auto lock = args.purge_data ? std::optional(lock_memory(invocation, "purge data")) : std::nullopt;

  for (const auto& command : commands) run_agent(command, invocation);
  // Returning here also leaves the first launches and the data, even with `purge_data`.
  if (const std::int64_t kept = remove_all(traces.files, invocation); kept > 0) {
    // What stays goes on working with its token.
    invocation.note("cli-uninstall-incomplete", {{"count", kept}});
    return 1;
  }
  if (takes_hooks) {
    // In a full uninstall the keys go without a look at bridges. With `only` they stay as long as
    // a bridge is installed, for example when just the hooks were taken out.
    if (!args.only || !has_bridge(args, invocation.env)) remove_keys(config.data_dir);
    remove_server_tokens(config.data_dir, own_token);
  }
  if (has_launches) fs::remove_all(first_launches);
  if (args.purge_data) {
    for (const fs::path& path : data_in(config.data_dir)) {
      data_directory::wipe(path);
      std::error_code in_use;  // as the root of a disk
      // A symbolic link is left standing. A path that cannot be removed does not end the run, so
      // the remaining ones still get their turn.
      if (!fs::is_symlink(path)) fs::remove(path, in_use);
      invocation.say("cli-uninstall-purged", {{"path", display_path(path)}});
    }
  }
  write_stdout("\n");
  invocation.say("cli-uninstall-done");
  if (!args.purge_data) invocation.say("cli-uninstall-data-stays");
  return 0;
}

}  // namespace

Command uninstall_command() {
  using Args = UninstallArgs;
  // `config_file` rules out `purge_data`: a run for one file is not to take the data that
  // everything else uses.
  return Command::of<Args>("uninstall", run,
                           {flag<&Args::apply>("apply"), flag<&Args::purge_data>("purge_data"),
                            option<&Args::only>("only"), option<&Args::mcp_name>("mcp_name"),
                            option<&Args::mcp_url>("mcp_url").shown_alias("--server-url"),
                            flag<&Args::yes>("yes"), option<&Args::profile>("profile"),
                            option<&Args::config_file>("config_file").excludes({"purge_data"})});
}

}  // namespace orvane::cli
