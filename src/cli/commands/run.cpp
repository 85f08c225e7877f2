/*
 * Turns the command line of `run` into a Launch and carries it out, in a jail if one is wanted.
 * run() works in a fixed order: it takes our options out of the agent's arguments, prepares the
 * environment, captures it, and builds the launch from the result. run_confined() may finish the
 * whole job; if it returns no status, launch_and_ask() starts the agent in this process's
 * surroundings. The parsed arguments are copied first, because sorting out the options changes
 * them.
 */
#include "cli/commands/run.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/text.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"
#include "cli/harness/environment.h"
#include "cli/jail/jail.h"
#include "cli/line/invocation.h"
#include "cli/run/confinement.h"
#include "cli/run/menu.h"
#include "cli/server/command_scope.h"
#include "cli/workstreams/questions.h"
#include "cli/workstreams/workstream.h"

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

// People type our options behind the agent's name, too, and none of them turns off questions unasked. `--` ends them.
void take_own_options(RunArgs& args) {
  // Switches without a value, each paired with the member that it sets. Two spellings lead to the
  // same yolo member.
  static constexpr std::pair<std::string_view, bool RunArgs::*> flags[] = {
      {"--yolo", &RunArgs::yolo},
      {"--true-yolo", &RunArgs::yolo},
      {"--no-jail", &RunArgs::no_jail},
      {"--fresh", &RunArgs::fresh},
      {"--force-unlock", &RunArgs::force_unlock},
      {"--no-autowire", &RunArgs::no_autowire},
      {"--no-exit-prompt", &RunArgs::no_exit_prompt}};
  // Tests a word and records it in args at the same time, so it must run once for each word, in
  // the order typed. With several --jail words the last one wins.
  const auto is_ours = [&](const std::string& word) {
    const bool is_jail = word == "--jail" || word.starts_with("--jail=");
    // The prefix is 7 characters long. "--jail=abc" gives "abc", while "--jail" has 6 characters,
    // so the smaller number yields an empty string instead of an exception. The option then counts
    // as given, but without toggles.
    if (is_jail) args.jail = word.substr(std::min(word.size(), std::size("--jail=") - 1));
    const auto flag = std::ranges::find(flags, word, &std::pair<std::string_view, bool RunArgs::*>::first);
    if (flag != std::end(flags)) args.*flag->second = true;
    return is_jail || flag != std::end(flags);
  };
  Arguments& words = args.native_args;
  // A leading `--` is dropped and everything behind it goes to the agent untouched, even words
  // that look like ours.
  if (!words.empty() && words.front() == "--") {
    words.erase(words.begin());
    return;
  }
  const Arguments typed = std::exchange(words, {});
  const auto end = std::ranges::find(typed, "--");
  std::copy_if(typed.begin(), end, std::back_inserter(words), [&](const std::string& word) { return !is_ours(word); });
  // A `--` further along stays in place, since the agent may need it. `--yolo -p hi -- --fresh`
  // becomes `-p hi -- --fresh`, with yolo set and fresh not.
  words.insert(words.end(), end, typed.end());
}

// Requires args.harness to be set. A name that begins with a dash means that arguments were typed
// where the agent belongs, which gets its own message.
const Harness& named_harness(const RunArgs& args, const Localizer& localizer) {
  if (const Harness* harness = find_harness(*args.harness)) return *harness;
  if (args.harness->starts_with('-')) throw std::runtime_error(localizer.text("cli-run-arguments-need-agent"));
  throw std::runtime_error(
      localizer.text("cli-run-unknown-agent", {{"name", *args.harness}, {"names", harness_names()}}));
}

// The agent's own, unless its user names another one: by a path, or as "claude-work", a program that starts Claude Code.
std::string program_of(const RunArgs& args, const Harness& harness, const Invocation& invocation) {
  // An empty result stands for the agent's own program. An explicit --executable comes before
  // anything that the typed name suggests.
  if (args.executable) return *args.executable;
  const std::string& typed = *args.harness;
  if (typed == harness.name || typed == record::name(harness.agent)) return {};
  if (typed.find('/') == typed.npos && agents::find_program(typed, invocation.env)) return typed;
  // Reached when the typed name isn't used as a program. A mere difference in ASCII case, such as
  // capitals, passes without a note.
  if (text::ascii_lower(typed) != harness.name)
    invocation.note("cli-run-no-wrapper", {{"name", typed}, {"harness", std::string(harness.name)}});
  return {};
}

Launch launch_of(const RunArgs& args, const Invocation& invocation) {
  refuse_blank(args.workspace, "--workspace");
  refuse_blank(args.project, "--project");
  const Localizer& localizer = invocation.localizer;
  check_workstream_name(args.workstream, localizer);
  check_workstream_name(args.new_workstream, localizer);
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
                .fresh = args.fresh,
                .force_unlock = args.force_unlock,
                .requires_server = args.require_server || invocation.config.run.require_server,
                .trusts = args.yolo,
                .connects = !args.no_autowire && invocation.config.run_autowire};
  // Running without an agent is allowed, and the launch leaves that choice open. An executable
  // alone isn't enough, because nothing says which agent it starts.
  if (!args.harness) {
    if (args.executable) throw std::runtime_error(localizer.text("cli-run-needs-agent"));
    return launch;
  }
  launch.harness = &named_harness(args, localizer);
  launch.program = program_of(args, *launch.harness, invocation);
  // Comes after both fields are set, since the check needs the agent and the program chosen for
  // it.
  require_program(*launch.harness, launch.program, invocation);
  return launch;
}

// What takes a value is left to the agent. That complains of an option that it doesn't know, and can't say whose it is.
void tell_of_misplaced_option(const RunArgs& args, const Invocation& invocation) {
  constexpr std::string_view options[] = {"--new", "--workstream", "--project", "--project-id"};
  for (const std::string& word : args.native_args) {
    if (word == "--") return;
    // Cuts off an attached value: "--project=x" becomes "--project". Without an equals sign,
    // find() returns npos and the whole word is kept.
    const std::string option = word.substr(0, word.find('='));
    if (std::ranges::count(options, option) > 0)
      return invocation.note("cli-run-misplaced-option", {{"option", option}, {"agent", *args.harness}});
  }
}

int run(const RunArgs& typed, Invocation& invocation) {
  RunArgs args = typed;
  std::vector<std::string> variables = args.env;
  if (args.harness) {
    const Harness& harness = named_harness(args, invocation.localizer);
    take_own_options(args);
    // Works on the arguments after our own options have been removed. The places go into
    // `variables` but not into args.env, so they stay apart from what the user asked for.
    const auto places = places_in(harness, args.native_args);
    variables.insert(variables.end(), places.begin(), places.end());
  }
  // The parser can exclude this pair only in front of the agent's name. take_own_options() may
  // have set either one since, so the check is repeated here.
  if (args.jail && args.no_jail) throw std::runtime_error(invocation.localizer.text("cli-jail-wanted-and-refused"));
  // `environment` keeps the user's own settings, while `variables` holds the prepared result,
  // places included. The offer of a next run is dropped for --no-exit-prompt and for a named
  // executable.
  JailWish wish{.toggles = args.jail,
                .is_refused = args.no_jail,
                .offers_next = !args.no_exit_prompt && !args.executable,
                .environment = {args.profile, args.env_file, args.env},
                .variables = prepare_environment({args.profile, args.env_file, variables}, invocation)};
  for (const fs::path& folder : args.jail_map) wish.folders.push_back({folder});
  for (const fs::path& folder : args.jail_rw_map) wish.folders.push_back({folder, true});
  // Captured after prepare_environment() has run. The steps from here on use `here`, not the
  // invocation that was passed in, so they share this one snapshot.
  const ProcessEnv env = ProcessEnv::capture();
  const Invocation here{env, invocation.globals, invocation.localizer, invocation.config};
  Launch launch = launch_of(args, here);
  // A status means that the confined run has taken place, so nothing may be launched a second
  // time.
  if (const auto status = run_confined(launch, wish, here)) return *status;
  jail::settle_in(env);
  // The destructor runs on a normal return and also when an exception leaves launch_and_ask().
  // It's declared after `here`, so it's destroyed before the invocation that it refers to.
  const struct AtEnd {
    const Invocation& invocation;
    ~AtEnd() { jail::tell_next_run(invocation); }
  } at_end{here};
  const int status = launch_and_ask(std::move(launch), wish.offers_next, here);
  // The hint waits for a failure, because an agent that ends well may have understood the option
  // itself.
  if (status != 0 && can_ask()) tell_of_misplaced_option(args, here);
  return status;
}

}  // namespace

Command run_command() {
  return Command::of<RunArgs>("run", run,
                              {
                                  // In the order in which people need them.
                                  option<&RunArgs::new_workstream>("new"),
                                  option<&RunArgs::workstream>("workstream").excludes({"new"}),
                                  flag<&RunArgs::or_new>("or_new").only_with("workstream"),
                                  flag<&RunArgs::fresh>("fresh"),
                                  flag<&RunArgs::yolo>("yolo").alias("--true-yolo"),
                                  option<&RunArgs::jail>("jail").value("TOGGLES").optional_value(),
                                  flag<&RunArgs::no_jail>("no_jail").excludes({"jail"}),
                                  option<&RunArgs::jail_map>("jail_map").value("DIR"),
                                  option<&RunArgs::jail_rw_map>("jail_rw_map").value("DIR"),
                                  option<&RunArgs::profile>("profile"),
                                  option<&RunArgs::env>("env").value("KEY=VALUE").secret(),
                                  option<&RunArgs::env_file>("env_file"),
                                  option<&RunArgs::project>("project").excludes({"project_id"}),
                                  option<&RunArgs::project_id>("project_id"),
                                  option<&RunArgs::workspace>("workspace"),
                                  option<&RunArgs::executable>("executable"),
                                  flag<&RunArgs::force_unlock>("force_unlock"),
                                  flag<&RunArgs::require_server>("require_server"),
                                  flag<&RunArgs::no_autowire>("no_autowire"),
                                  flag<&RunArgs::no_exit_prompt>("no_exit_prompt"),
                                  positional<&RunArgs::harness>("harness"),
                                  positional<&RunArgs::native_args>("native_args").rest(),
                              })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
