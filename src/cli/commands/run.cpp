#include "cli/commands/run.h"

#include <algorithm>
#include <cstdlib>

#include "base/files.h"
#include "base/text.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"
#include "cli/line/invocation.h"
#include "cli/run/jail.h"
#include "cli/run/menu.h"
#include "cli/run/questions.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct RunArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<Uuid> project_id;
  std::optional<std::string> workstream;
  std::optional<std::string> new_workstream;
  bool or_new = false;
  std::optional<std::string> executable;
  bool yolo = false;
  std::optional<std::string> jail;
  bool no_jail = false;
  std::vector<fs::path> jail_map;
  std::vector<fs::path> jail_rw_map;
  bool fresh = false;
  bool force_unlock = false;
  bool no_autowire = false;
  bool no_exit_prompt = false;
  bool require_server = false;
  std::optional<std::string> profile;
  std::vector<std::string> env;
  std::optional<fs::path> env_file;
  std::optional<std::string> harness;
  std::vector<std::string> native_args;
};

// --- The agent's environment ---------------------------------------------------------------------

void set_variable(std::string_view entry, const Localizer& localizer) {
  const std::size_t end = entry.find('=');
  if (end == entry.npos || end == 0) throw std::runtime_error(localizer.text("cli-run-invalid-variable"));
  ::setenv(std::string(entry.substr(0, end)).c_str(), std::string(entry.substr(end + 1)).c_str(), 1);
}

// The last one that names a variable counts. It is ours too: where the agent keeps its sessions depends on it.
void prepare_environment(const RunArgs& args, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (args.profile) {
    const auto& profiles = invocation.config.run.profiles;
    const auto profile = profiles.find(*args.profile);
    if (profile == profiles.end())
      throw std::runtime_error(localizer.text("cli-run-unknown-profile", {{"name", *args.profile}}));
    for (const auto& [name, value] : profile->second.env) ::setenv(name.c_str(), value.c_str(), 1);
  }
  if (args.env_file)
    for (const std::string& text = files::read(*args.env_file); const std::string_view line : text::split(text, '\n'))
      if (const auto entry = text::trim(line); !entry.empty() && !entry.starts_with('#')) set_variable(entry, localizer);
  for (const std::string& entry : args.env) set_variable(entry, localizer);
}

// -------------------------------------------------------------------------------------------------

// People type our options behind the agent's name, too. None of the agents has these.
bool take_option(Arguments& arguments, std::string_view option) {
  const auto end = std::ranges::find(arguments, "--");
  const auto rest = std::remove(arguments.begin(), end, option);
  const bool is_there = rest != end;
  arguments.erase(rest, end);
  return is_there;
}

const Harness& named_harness(const RunArgs& args, const Localizer& localizer) {
  if (const Harness* harness = find_harness(*args.harness)) return *harness;
  std::string names;
  for (const Harness& harness : harnesses()) names.append(names.empty() ? "" : ", ").append(harness.name);
  throw std::runtime_error(localizer.text("cli-run-unknown-agent", {{"name", *args.harness}, {"names", names}}));
}

Launch launch_of(const RunArgs& args, const Invocation& invocation) {
  refuse_blank(args.workspace, "--workspace");
  refuse_blank(args.project, "--project");
  const Localizer& localizer = invocation.localizer;
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(localizer.text("cli-run-no-directory"));
  Launch launch{.arguments = args.native_args,
                .directory = *directory,
                .workspace = args.workspace,
                .project = args.project,
                .project_id = args.project_id,
                .workstream = args.workstream,
                .new_workstream = args.new_workstream,
                .makes_missing = args.or_new,
                .requires_server = args.require_server || invocation.config.run.require_server};
  launch.fresh = take_option(launch.arguments, "--fresh") || args.fresh;
  launch.force_unlock = take_option(launch.arguments, "--force-unlock") || args.force_unlock;
  launch.connects = !(take_option(launch.arguments, "--no-autowire") || args.no_autowire) && invocation.config.run_autowire;
  launch.trusts = take_option(launch.arguments, "--yolo") || args.yolo;
  if (!args.harness) {
    if (args.executable) throw std::runtime_error(localizer.text("cli-run-needs-agent"));
    return launch;
  }
  launch.harness = &named_harness(args, localizer);
  if (args.executable) launch.program = *args.executable;
  else if (args.harness->starts_with(launch.harness->name) && agents::find_program(*args.harness, invocation.env))
    launch.program = *args.harness;
  return launch;
}

int run(const RunArgs& args, Invocation& invocation) {
  prepare_environment(args, invocation);
  const ProcessEnv env = ProcessEnv::capture();
  const Invocation here{env, invocation.globals, invocation.localizer, invocation.config};
  Launch launch = launch_of(args, here);
  const bool refuses_jail = take_option(launch.arguments, "--no-jail") || args.no_jail;
  std::optional<std::string> jail = args.jail;
  if (!is_jailed(env)) {
    if (launch.trusts && can_ask() && agree_to_trust(!jail && !refuses_jail && has_jail(env), here)) jail = "";
    if (jail) return run_in_jail({*jail, args.jail_map, args.jail_rw_map}, launch.harness, launch.directory, here);
  }
  const bool is_quiet = take_option(launch.arguments, "--no-exit-prompt") || args.no_exit_prompt || args.executable;
  return launch_and_ask(std::move(launch), !is_quiet, here);
}

}  // namespace

Command run_command() {
  return Command::of<RunArgs>("run", run,
                              {
                                  option<&RunArgs::workspace>("workspace"),
                                  option<&RunArgs::project>("project").excludes({"project_id"}),
                                  option<&RunArgs::project_id>("project_id"),
                                  option<&RunArgs::workstream>("workstream").excludes({"new"}),
                                  option<&RunArgs::new_workstream>("new"),
                                  flag<&RunArgs::or_new>("or_new").only_with("workstream"),
                                  option<&RunArgs::executable>("executable"),
                                  flag<&RunArgs::yolo>("yolo"),
                                  option<&RunArgs::jail>("jail").value("TOGGLES").optional_value(),
                                  flag<&RunArgs::no_jail>("no_jail").excludes({"jail"}),
                                  option<&RunArgs::jail_map>("jail_map").value("DIR").only_with("jail"),
                                  option<&RunArgs::jail_rw_map>("jail_rw_map").value("DIR").only_with("jail"),
                                  flag<&RunArgs::fresh>("fresh"),
                                  flag<&RunArgs::force_unlock>("force_unlock"),
                                  flag<&RunArgs::no_autowire>("no_autowire"),
                                  flag<&RunArgs::no_exit_prompt>("no_exit_prompt"),
                                  flag<&RunArgs::require_server>("require_server"),
                                  option<&RunArgs::profile>("profile"),
                                  option<&RunArgs::env>("env").value("KEY=VALUE").secret(),
                                  option<&RunArgs::env_file>("env_file"),
                                  positional<&RunArgs::harness>("harness"),
                                  positional<&RunArgs::native_args>("native_args").rest(),
                              })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
