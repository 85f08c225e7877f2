#include "cli/commands/run.h"

#include <algorithm>
#include <cstdlib>
#include <fmt/format.h>

#include "base/files.h"
#include "base/text.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"
#include "cli/line/invocation.h"
#include "cli/run/launch.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct RunArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> workstream;
  std::optional<std::string> new_workstream;
  bool or_new = false;
  std::optional<std::string> executable;
  bool yolo = false;
  bool fresh = false;
  bool force_unlock = false;
  bool require_server = false;
  std::optional<std::string> profile;
  std::vector<std::string> env;
  std::optional<fs::path> env_file;
  std::string harness;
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

const Harness& harness_of(const RunArgs& args, const Localizer& localizer) {
  if (const Harness* harness = find_harness(args.harness)) return *harness;
  std::string names;
  for (const Harness& harness : harnesses()) names.append(names.empty() ? "" : ", ").append(harness.name);
  throw std::runtime_error(localizer.text("cli-run-unknown-agent", {{"name", args.harness}, {"names", names}}));
}

std::string program_of(const RunArgs& args, const Harness& harness, const Invocation& invocation, const ProcessEnv& env) {
  if (args.executable) return *args.executable;
  const bool is_alias = args.harness.starts_with(harness.name) && agents::find_program(args.harness, env);
  const std::string program = is_alias ? args.harness : std::string(harness.program);
  if (!agents::find_program(program, env))
    throw std::runtime_error(invocation.localizer.text("cli-run-missing-program", {{"program", program}}));
  return program;
}

int run(const RunArgs& args, Invocation& invocation) {
  prepare_environment(args, invocation);
  const ProcessEnv env = ProcessEnv::capture();
  const Invocation here{env, invocation.globals, invocation.localizer, invocation.config};
  Launch launch;
  launch.harness = &harness_of(args, invocation.localizer);
  launch.program = program_of(args, *launch.harness, invocation, env);
  launch.arguments = args.native_args;
  launch.workspace = args.workspace;
  launch.project = args.project;
  launch.workstream = args.workstream;
  launch.new_workstream = args.new_workstream;
  launch.makes_missing = args.or_new;
  launch.requires_server = args.require_server || invocation.config.run.require_server;
  launch.fresh = take_option(launch.arguments, "--fresh") || args.fresh;
  launch.force_unlock = take_option(launch.arguments, "--force-unlock") || args.force_unlock;
  if (take_option(launch.arguments, "--yolo") || args.yolo)
    launch.arguments = with_trust(*launch.harness, std::move(launch.arguments));
  const auto directory = working_directory(env);
  if (!directory) throw std::runtime_error(invocation.localizer.text("cli-run-no-directory"));
  launch.directory = *directory;
  return cli::launch(launch, here).status;
}

}  // namespace

Command run_command() {
  return Command::of<RunArgs>("run", run,
                              {
                                  option<&RunArgs::workspace>("workspace"),
                                  option<&RunArgs::project>("project"),
                                  option<&RunArgs::workstream>("workstream").excludes({"new"}),
                                  option<&RunArgs::new_workstream>("new"),
                                  flag<&RunArgs::or_new>("or_new").only_with("workstream"),
                                  option<&RunArgs::executable>("executable"),
                                  flag<&RunArgs::yolo>("yolo"),
                                  flag<&RunArgs::fresh>("fresh"),
                                  flag<&RunArgs::force_unlock>("force_unlock"),
                                  flag<&RunArgs::require_server>("require_server"),
                                  option<&RunArgs::profile>("profile"),
                                  option<&RunArgs::env>("env").value("KEY=VALUE").secret(),
                                  option<&RunArgs::env_file>("env_file"),
                                  positional<&RunArgs::harness>("harness").required(),
                                  positional<&RunArgs::native_args>("native_args").rest(),
                              })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
