#include "cli/commands/run.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "base/error.h"
#include "base/files.h"
#include "base/foreground_program.h"
#include "base/text.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"
#include "cli/jail/jail.h"
#include "cli/line/invocation.h"
#include "cli/run/connect.h"
#include "cli/run/menu.h"
#include "cli/run/questions.h"
#include "cli/run/workstream.h"
#include "cli/server/command_scope.h"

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

// Returns the variable's name.
std::string set_variable(std::string_view entry, const Localizer& localizer) {
  const std::size_t end = entry.find('=');
  if (end == entry.npos || end == 0) throw std::runtime_error(localizer.text("cli-run-invalid-variable"));
  std::string name(entry.substr(0, end));
  if (name.find_first_of(" \t\n\v\f\r") != name.npos) throw std::runtime_error(localizer.text("cli-run-invalid-variable"));
  ::setenv(name.c_str(), std::string(entry.substr(end + 1)).c_str(), 1);
  return name;
}

// The last one that names a variable counts. It is ours too: where the agent keeps its sessions depends on it. Returns the
// names of the variables.
std::vector<std::string> prepare_environment(const RunArgs& args, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  std::vector<std::string> names;
  if (args.profile) {
    const auto& profiles = invocation.config.run.profiles;
    const auto profile = profiles.find(*args.profile);
    if (profile == profiles.end())
      throw std::runtime_error(localizer.text("cli-run-unknown-profile", {{"name", *args.profile}}));
    for (const auto& [name, value] : profile->second.env) {
      ::setenv(name.c_str(), value.c_str(), 1);
      names.push_back(name);
    }
  }
  if (args.env_file)
    for (const std::string& text = files::read(*args.env_file); const std::string_view line : text::split(text, '\n'))
      if (const auto entry = text::trim(line); !entry.empty() && !entry.starts_with('#'))
        names.push_back(set_variable(entry, localizer));
  for (const std::string& entry : args.env) names.push_back(set_variable(entry, localizer));
  return names;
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

// --- The sandbox ---------------------------------------------------------------------------------

struct JailWish {
  std::optional<std::string> toggles;  // nothing: nobody has asked for it
  bool is_refused = false;
};

JailWish take_jail_wish(const RunArgs& args, Arguments& arguments, const Localizer& localizer) {
  JailWish wish{args.jail, args.no_jail};
  wish.is_refused |= take_option(arguments, "--no-jail");
  constexpr std::string_view name = "--jail";
  std::erase_if(arguments, [&, is_ours = true](const std::string& word) mutable {
    is_ours &= word != "--";
    if (!is_ours || (word != name && !word.starts_with("--jail="))) return false;
    wish.toggles = word.substr(std::min(word.size(), name.size() + 1));
    return true;
  });
  if (wish.toggles && wish.is_refused) throw std::runtime_error(localizer.text("cli-jail-wanted-and-refused"));
  return wish;
}

// What we were given, for the run in the sandbox. Left out is what refers to files that are not there, and what nobody shall
// read on a command line: that comes along in the environment.
Arguments words_for_jail(const RunArgs& args, const Config& config) {
  constexpr std::string_view with_value[] = {"--env", "--env-file", "--profile", "--data-dir", "--config", "--language"};
  constexpr std::string_view alone[] = {"--no-autowire", "--no-exit-prompt", "--require-server"};
  const auto is_among = [](std::span<const std::string_view> names, std::string_view word) {
    return std::ranges::count(names, word.substr(0, word.find('='))) > 0;
  };
  Arguments words = {"run", "--language", std::string(record::name(config.language)), "--no-autowire"};
  if (args.no_exit_prompt || !config.run.exit_prompt) words.emplace_back("--no-exit-prompt");
  if (args.require_server || config.run.require_server) words.emplace_back("--require-server");
  const Arguments given = program_words();
  const auto end = given.end() - static_cast<std::ptrdiff_t>(args.native_args.size());
  bool is_named = false;  // the command
  for (auto word = given.begin(); word != end; ++word) {
    if (is_among(with_value, *word)) word += word->find('=') == word->npos ? 1 : 0;
    else if (!is_named && *word == "run") is_named = true;
    else if (!is_among(alone, *word)) words.push_back(*word);
  }
  words.insert(words.end(), end, given.end());
  return words;
}

jail::Inmate inmate_of(const RunArgs& args, const Launch& launch, std::vector<std::string> variables,
                       const Invocation& invocation) {
  jail::Inmate inmate{.directory = launch.directory,
                      .checkout = checkout_request(launch.directory, invocation.env).worktree_fingerprint,
                      .server = agents_server(invocation, launch.directory),
                      .words = words_for_jail(args, invocation.config),
                      .variables = std::move(variables),
                      .has_secret_options = !args.env.empty()};
  if (launch.harness) inmate.agent = launch.harness->agent;
  for (const fs::path& folder : args.jail_map) inmate.folders.push_back({folder});
  for (const fs::path& folder : args.jail_rw_map) inmate.folders.push_back({folder, true});
  const auto repeat = [&](std::string_view option, const std::optional<std::string>& value) {
    if (value) inmate.options.insert(inmate.options.end(), {std::string(option), *value});
  };
  if (launch.trusts) inmate.options.emplace_back("--yolo");
  if (args.no_autowire) inmate.options.emplace_back("--no-autowire");
  repeat("--workspace", args.workspace);
  repeat("--project", args.project);
  repeat("--profile", args.profile);
  repeat("--env-file", args.env_file);
  if (args.harness) inmate.agent_words.push_back(*args.harness);
  return inmate;
}

// Asks before an agent starts that asks for nothing. Returns the status of what has run in the sandbox, or nothing where the
// agent shall start without one.
std::optional<int> run_in_jail(const RunArgs& args, const Launch& launch, const JailWish& wish,
                               std::vector<std::string> variables, const Invocation& invocation) {
  const bool asks = launch.trusts && can_ask() && (!launch.harness || opens_session(*launch.harness, launch.arguments));
  const bool may_offer = asks && !wish.is_refused && jail::find_boxkeep(invocation.env);
  const bool has_folders = !args.jail_map.empty() || !args.jail_rw_map.empty();
  const auto refuse_folders = [&] {
    if (has_folders) throw std::runtime_error(invocation.localizer.text("cli-jail-folders-need-it"));
  };
  if (!wish.toggles && !may_offer) {
    refuse_folders();
    if (asks) agree_to_trust(false, invocation);
    return std::nullopt;
  }

  const jail::Inmate inmate = inmate_of(args, launch, std::move(variables), invocation);
  std::optional<jail::Jail> jail;
  try {
    jail.emplace(inmate, invocation);
  } catch (const std::exception& error) {
    if (wish.toggles || has_folders) throw;
    invocation.note("cli-jail-not-offered", {{"reason", describe(error)}});
  }
  const bool is_accepted = asks && agree_to_trust(!wish.toggles && jail, invocation);
  if (!wish.toggles && !is_accepted) {
    refuse_folders();
    return std::nullopt;
  }
  // What an agent gets at its first launch lies in our data directory, too.
  if (launch.connects && launch.harness) connect_at_first_launch(*launch.harness, invocation);
  return wish.toggles ? jail->run(*wish.toggles) : jail->ask_and_run();
}

// -------------------------------------------------------------------------------------------------

int run(const RunArgs& args, Invocation& invocation) {
  std::vector<std::string> variables = prepare_environment(args, invocation);
  const ProcessEnv env = ProcessEnv::capture();
  const Invocation here{env, invocation.globals, invocation.localizer, invocation.config};
  Launch launch = launch_of(args, here);
  const JailWish wish = take_jail_wish(args, launch.arguments, here.localizer);
  const bool is_quiet = take_option(launch.arguments, "--no-exit-prompt") || args.no_exit_prompt || args.executable;
  if (!jail::is_inside(env)) {
    if (const auto status = run_in_jail(args, launch, wish, std::move(variables), here)) return *status;
    return launch_and_ask(std::move(launch), !is_quiet, here);
  }
  const struct AtEnd {
    const Invocation& invocation;
    ~AtEnd() { jail::tell_next_run(invocation); }
  } at_end{here};
  return launch_and_ask(std::move(launch), !is_quiet, here);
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
                                  option<&RunArgs::jail>("jail").value("TOGGLES").optional_value(),
                                  flag<&RunArgs::no_jail>("no_jail").excludes({"jail"}),
                                  option<&RunArgs::jail_map>("jail_map").value("DIR"),
                                  option<&RunArgs::jail_rw_map>("jail_rw_map").value("DIR"),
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
