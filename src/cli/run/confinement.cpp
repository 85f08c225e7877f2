/*
 * Decides whether an agent is launched in a jail, and if so runs it there and brings back what it
 * left. The launch is translated into words for a second run of this program inside, where neither
 * the settings nor earlier choices exist, so whatever follows from them has to be spelled out.
 * run_confined returns the exit status of that run, or nothing when the caller is to launch
 * without a jail. The user may demand a jail, or be offered one when the agent is to be trusted.
 */
#include "cli/run/confinement.h"

#include "base/digest.h"
#include "base/error.h"
#include "cli/checkout/checkout.h"
#include "cli/harness/connect.h"
#include "cli/jail/jail.h"
#include "cli/settings/sandbox.h"
#include "cli/workstreams/journal.h"
#include "cli/workstreams/project_choice.h"
#include "cli/workstreams/questions.h"
#include "cli/workstreams/workstream.h"

namespace orvane::cli {
namespace {

void append(Arguments& words, const Arguments& more) { words.insert(words.end(), more.begin(), more.end()); }

// An option, where it has a value. One that begins with a dash would be taken for another option.
void append(Arguments& words, std::string_view option, const std::optional<std::string>& value) {
  if (!value) return;
  // With the value "-x", `--new` becomes the single word `--new=-x`.
  if (value->starts_with('-')) words.push_back(std::string(option) + "=" + *value);
  else append(words, {std::string(option), *value});
}

// As people name the agent: "claude", "claude-work".
Arguments words_for_agent(const Launch& launch) {
  if (!launch.harness) return {};
  const std::string name(launch.harness->name);
  if (launch.program.empty()) return {name};
  // A program that leads to this harness by its own name says enough. Another path needs both: the
  // program behind `--executable`, and the name to tell which harness it is.
  if (find_harness(launch.program) == launch.harness) return {launch.program};
  return {"--executable", launch.program, name};
}

// The same launch in there. Our settings are not, nor what was chosen earlier for the checkout.
Arguments words_inside(const Launch& launch, const JailWish& wish, const std::optional<Uuid>& project,
                       const Invocation& invocation) {
  Arguments words = {"run", "--language", std::string(record::name(invocation.localizer.language())), "--no-autowire"};
  const auto add_flag = [&](bool is_set, const char* flag) {
    if (is_set) words.emplace_back(flag);
  };
  // The configuration is not there to be read, so a prompt switched off in it has to travel as a
  // flag.
  add_flag(!wish.offers_next || !invocation.config.run.exit_prompt, "--no-exit-prompt");
  add_flag(launch.requires_server, "--require-server");
  add_flag(launch.trusts, "--yolo");
  add_flag(launch.fresh, "--fresh");
  add_flag(launch.force_unlock, "--force-unlock");
  append(words, "--workspace", launch.workspace);
  // An id already settled out here takes the place of the name, which would have to be looked up
  // again inside.
  if (project) append(words, {"--project-id", project->text()});
  else append(words, "--project", launch.project);
  append(words, "--workstream", launch.workstream);
  add_flag(launch.makes_missing, "--or-new");
  append(words, "--new", launch.new_workstream);
  append(words, words_for_agent(launch));
  // Keeps options meant for the agent from being read as ours.
  if (!launch.arguments.empty()) words.emplace_back("--");
  append(words, launch.arguments);
  return words;
}

// Unlike words_inside, this is for a run out here: the configuration will be read again, so
// `--no-autowire` is named only where that would otherwise connect. The project stands as it was
// given, and profile and file of the environment are added.
Arguments options_for_next_time(const Launch& launch, const JailWish& wish, const Config& config) {
  Arguments words;
  if (launch.trusts) words.emplace_back("--yolo");
  if (!launch.connects && config.run_autowire) words.emplace_back("--no-autowire");
  append(words, "--workspace", launch.workspace);
  append(words, "--project", launch.project);
  if (launch.project_id) append(words, {"--project-id", launch.project_id->text()});
  append(words, "--profile", wish.environment.profile);
  append(words, "--env-file", wish.environment.file);
  return words;
}

jail::Inmate inmate_of(const Launch& launch, const JailWish& wish, const Invocation& invocation) {
  const auto remotes = remotes_of(launch.directory);
  const ServerTarget server = agents_server(invocation, launch.directory);
  const auto checkout = checkout_request(launch.directory, invocation.env, launch.workspace, launch.project);
  const ProjectChoice project(checkout, {launch.workspace, launch.project, launch.project_id}, server, invocation);
  // The checkout is known by its worktree together with its first remote, so the same worktree
  // with another remote counts as a different one. A checkout without remotes has an empty text in
  // that place.
  jail::Inmate inmate{.directory = launch.directory,
                      .checkout = digest::sha256_hex_of({checkout.worktree_fingerprint, remotes.empty() ? "" : remotes.front()}),
                      .server = server,
                      .launcher = lease_owner(invocation.env),
                      .folders = wish.folders,
                      .words = words_inside(launch, wish, project.id(), invocation),
                      .variables = wish.variables,
                      .options = options_for_next_time(launch, wish, invocation.config),
                      .agent_words = words_for_agent(launch),
                      .has_secret_options = !wish.environment.entries.empty()};
  // Without a harness the member keeps its initial value.
  if (launch.harness) inmate.agent = launch.harness->agent;
  return inmate;
}

}  // namespace

std::optional<int> run_confined(const Launch& launch, const JailWish& wish, const Invocation& invocation) {
  // Already inside: a second jail is not attempted, and the launch goes on as usual.
  if (is_in_sandbox(invocation.env)) return std::nullopt;
  // The question needs an agent that is to be trusted, somebody who can answer, and a launch that
  // opens a session. A launch without a harness counts as one that does.
  const bool asks = launch.trusts && can_ask() && (!launch.harness || opens_session(*launch.harness, launch.arguments));
  const auto refuse_folders = [&] {
    // Folders mean something only to a jail. Launching without one would quietly ignore them, so
    // it is refused.
    if (!wish.folders.empty()) throw std::runtime_error(invocation.localizer.text("cli-jail-folders-need-it"));
  };
  // Toggles are a demand and lead past this. Without them the way to a jail is the question, and
  // it is closed if there is none to ask, the user has refused a jail, or boxkeep is not found.
  if (!wish.toggles && (!asks || wish.is_refused || !jail::find_boxkeep(invocation.env))) {
    refuse_folders();
    // Trust still has to be agreed to, but with no jail on offer.
    if (asks) agree_to_trust(false, invocation);
    return std::nullopt;
  }

  const jail::Inmate inmate = inmate_of(launch, wish, invocation);
  std::optional<jail::Jail> jail;
  try {
    jail.emplace(inmate, invocation);
  } catch (const std::exception& error) {
    // A jail that was demanded, or that folders depend on, must not be dropped in silence. One
    // that would merely have been offered costs a note, and the question follows without it.
    if (wish.toggles || !wish.folders.empty()) throw;
    invocation.note("cli-jail-not-offered", {{"reason", describe(error)}});
  }
  // The question is put even when toggles have settled the jail, but then its answer does not
  // decide between jail and none.
  const bool is_accepted = asks && agree_to_trust(!wish.toggles && jail, invocation);
  if (!wish.toggles && !is_accepted) {
    refuse_folders();
    return std::nullopt;
  }
  // What an agent gets at its first launch is known from a file that is not in there.
  if (launch.connects && launch.harness)
    connect_at_first_launch(*launch.harness, settings_of(*launch.harness, launch.program, invocation), invocation);
  // With toggles the jail exists, as a failure to make it was thrown on above.
  const int status = wish.toggles ? jail->run(*wish.toggles) : jail->ask_and_run();
  // What was recorded in there is fetched after the agent has ended, whatever its status; that
  // status is passed on unchanged.
  jail->take_over_events();
  RunFolder::take_over(jail->data_directory(), launch.directory,
                       checkout_request(launch.directory, invocation.env, launch.workspace, launch.project).place, invocation);
  return status;
}

}  // namespace orvane::cli
