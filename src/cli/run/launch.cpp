/*
 * Wraps one run of an agent: opens a run at the server, writes down what began in a folder on
 * disk, starts the agent in the foreground and afterwards saves what was said. The entry is filled
 * step by step and written to that folder, so that a later run can save what this one could not.
 * Where the server is away there is no started run, yet the agent works all the same and its
 * folder waits. Calls that open no session go past all this, straight to the agent.
 */
#include "cli/run/launch.h"

#include <algorithm>
#include <atomic>

#include "base/end_signals.h"
#include "base/error.h"
#include "base/foreground_program.h"
#include "base/terminal.h"
#include "cli/agents/presence.h"
#include "cli/harness/connect.h"
#include "cli/hook/managed_run.h"
#include "cli/run/briefing.h"
#include "cli/run/ending.h"
#include "cli/run/opening.h"
#include "cli/run/session_choice.h"
#include "cli/transcripts/local_sessions.h"
#include "cli/workstreams/known_checkouts.h"
#include "cli/workstreams/saving.h"
#include "cli/workstreams/workstream.h"
#include "core/agents/traits.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// For a single run. The server is declared before the held run and the briefing, since both are
// built from it.
class Run {
 public:
  Run(const Launch& launch, const Invocation& invocation)
      : launch_(launch), invocation_(invocation), env_(invocation.env), harness_(launch.harness),
        server_(agents_server(invocation, launch.directory, 2s)), held_(server_, invocation),
        briefing_(server_, launch.directory, invocation) {}

  // The order matters: opening may change the agent, the session must be known before the
  // briefing, and the command needs both. Until the agent starts, a failure or an interrupt gives
  // the run back.
  Ran run() {
    // A fresh start and arguments that pick a session contradict each other, so this is refused
    // before the server hears of anything.
    if (launch_.fresh && harness_ && chooses_session(*harness_, launch_.arguments))
      throw std::runtime_error(invocation_.localizer.text("cli-run-fresh-conflict"));
    // In a checkout that is kept out for this agent it runs without server, folder or briefing.
    if (harness_ && is_kept_out(launch_.directory, harness_->agent, invocation_)) return run_alone();
    // The agent should hear of what was cut off before.
    save_earlier_runs(invocation_, launch_.directory);
    if (!harness_) choose_latest();
    std::optional<RunFolder> kept;
    // Read by the handler below, which may come at any moment; it stays null until the folder is
    // there. This and the folder are declared before the handler, so they outlive it.
    std::atomic<RunFolder*> begun = nullptr;
    // In force until it is reset, just before the agent starts. An interrupt before that cancels
    // the run at the server and removes the folder, as nothing was said yet.
    std::optional<BeforeTheEnd> giving_back(std::in_place, [&] {
      std::fputs("\n", stderr);
      invocation_.note("cli-run-interrupted");
      held_.cancel();
      if (RunFolder* folder = begun) folder->remove();
    });
    open();
    // Only after open, which has asked the same list for the checkout's former tree.
    KnownCheckouts(invocation_.config.data_dir, server_).add(launch_.directory);
    // From here on somebody may end us at any moment: what began is in this folder.
    try {
      kept = RunFolder::create(invocation_.config.data_dir, entry_);
    } catch (const std::system_error& error) {
      // Without a folder nothing could be saved afterwards, so the run is given back and the agent
      // starts without one.
      invocation_.note("cli-run-no-folder", {{"error", error.what()}});
      held_.cancel();
      giving_back.reset();
      return run_alone();
    }
    RunFolder& folder = *kept;
    begun = &folder;
    try {
      // Can't be asked earlier: open may have settled on another agent than the one it began with.
      require_program(*harness_, launch_.program, invocation_);
      // Before the briefing and the command: it sets the session, its option and the variable that
      // they are made with.
      if (started_) resume_session(folder);
      if (started_) briefing_.write(*started_, *harness_, folder.context());
      if (launch_.connects) connect_at_first_launch(*harness_, settings(), invocation_);
      // From here on the agent is at work, and an interrupt must no longer take its run away.
      giving_back.reset();
      entry_.exit_code = run_in_foreground(command(), environment(folder));
    } catch (...) {
      // The agent was not started, so all that was prepared is undone before the error goes on to
      // the caller.
      briefing_.abandon();
      folder.remove();
      held_.cancel();
      throw;
    }
    // Kept back until now, as the agent had the screen.
    held_.tell_of_troubles();
    briefing_.finish();
    save(folder);
    // The workstream is named only where the server opened the run; elsewhere the entry may hold
    // just what the user typed.
    return {harness_, *entry_.exit_code, started_ ? entry_.workstream : std::nullopt};
  }

 private:
  Ran run_alone() const { return {harness_, run_in_foreground(command(), {}), std::nullopt}; }

  // The server knows who worked in the workstream last. Elsewhere the latest conversation here tells.
  void choose_latest() {
    // Filled only when no agent was named. For a named one it stays empty, and the server's answer
    // can't change the choice in open.
    for (const Harness* harness : installed_harnesses(env_)) available_.push_back(harness->agent);
    const transcripts::LocalSession* latest = nullptr;
    const auto sessions =
        transcripts::find_local_sessions(launch_.directory, std::chrono::steady_clock::now() + 5s, env_);
    // The most recently changed session whose agent is installed; of two changed at the same time
    // the first stays.
    for (const transcripts::LocalSession& session : sessions)
      if (std::ranges::count(available_, session.agent) > 0 && (!latest || latest->changed < session.changed))
        latest = &session;
    if (latest) {
      harness_ = &harness_of(latest->agent);
      return;
    }
    // Nothing usable was found. If there are sessions of agents that aren't installed, their
    // programs are named; otherwise the message says that there is no agent.
    std::string missing;
    for (const Harness& harness : harnesses())
      if (std::ranges::count(sessions, harness.agent, &transcripts::LocalSession::agent) > 0)
        missing.append(missing.empty() ? "" : ", ").append(harness.program);
    throw std::runtime_error(
        invocation_.localizer.text(missing.empty() ? "cli-run-no-agent" : "cli-run-no-programs", {{"names", missing}}));
  }

  std::string program() const { return program_of(*harness_, launch_.program); }

  const agents::Agent& settings() const { return settings_of(*harness_, launch_.program, invocation_); }

  void open() {
    const hooks::StartRun request = run_request(launch_, harness_->agent, available_, env_);
    // Filled before the server is asked, so that a run without it can be written down as well.
    entry_ = {.server = server_.url(),
              .workstream = launch_.new_workstream ? launch_.new_workstream : launch_.workstream,
              .agent = request.agent,
              .directory = request.cwd,
              .store = transcripts::store_of(harness_->agent, env_),
              .place = request.place,
              .started_at = now_micros()};
    // May change our copy of the launch, when a missing workstream had to be made.
    started_ = held_.open(request, launch_);
    if (!started_) return;
    entry_.run_id = started_->run_id;
    entry_.workstream = started_->workstream_name;
    // The server may prefer who worked there last. Its choice counts only among the installed
    // agents, and the store has to follow the agent.
    if (std::ranges::count(available_, started_->resolved_agent) > 0) harness_ = &harness_of(started_->resolved_agent);
    entry_.agent = harness_->agent;
    entry_.store = transcripts::store_of(harness_->agent, env_);
  }

  // Without a session to go on with, nothing changes and the agent begins a new one.
  void resume_session(RunFolder& folder) {
    const auto session = session_to_resume(launch_, *harness_, *started_, entry_.server, invocation_);
    if (!session) return;
    session_ = session->id;
    entry_.session = session->id.text();
    entry_.source_cursor = session->source_cursor;
    in_background_ = session->in_background;
    session_option_ = session->option;
    misleading_variable_ = session->misleading_variable;
    // The agent is started with that variable changed, so its sessions are to be looked for in the
    // usual place.
    if (!misleading_variable_.empty()) entry_.store = transcripts::usual_store_of(harness_->agent, env_);
    // Written again before the agent starts: if we are ended midway, the folder already names the
    // session.
    folder.write(entry_);
  }

  // Each helper takes the agent's arguments without its program, which is therefore put in front
  // last.
  Arguments command() const {
    // A conversation with a session that runs in the background joins it there, and the user's
    // other arguments are dropped.
    if (in_background_ && is_conversation(*harness_, launch_.arguments)) return {program(), "attach", in_background_->text()};
    Arguments words = launch_.arguments;
    if (in_background_) words.insert(words.begin(), "--fork-session");  // a single question gets a copy of it
    if (launch_.trusts) words = with_trust(*harness_, std::move(words));
    if (session_) words = in_directory(*harness_, with_session(*harness_, std::move(words), *session_), launch_.directory);
    if (!session_option_.empty()) words = with_options(*harness_, std::move(words), session_option_);
    words = in_own_process(*harness_, std::move(words), settings(), env_);
    words.insert(words.begin(), program());
    return words;
  }

  // Without a server the run's id is empty and ORVANE_WORKSTREAM_ID carries no value, so that no
  // workstream is claimed.
  std::vector<std::string> environment(const RunFolder& folder) const {
    auto changes = ManagedRun{started_ ? started_->run_id.text() : "", entry_.server, folder.sessions()}.environment();
    changes.push_back(started_ ? "ORVANE_WORKSTREAM_ID=" + started_->workstream_id.text() : "ORVANE_WORKSTREAM_ID");
    if (!misleading_variable_.empty()) changes.emplace_back(misleading_variable_);
    changes.insert(changes.end(), briefing_.variables().begin(), briefing_.variables().end());
    return changes;
  }

  // Looks for the likeliest reason in turn: the agent has no hooks, it isn't connected, or another
  // program name was used that may keep its sessions elsewhere. If none fits, nothing is said.
  void tell_of_missing_session() const {
    const std::string agent(label_of(entry_.agent));
    const auto& signs = settings().signs;
    if (!settings().hooks) invocation_.note("cli-run-no-session-here", {{"agent", agent}});
    else if (!is_connected(settings(), env_))
      invocation_.note("cli-run-no-session", {{"agent", agent}, {"name", std::string(record::name(entry_.agent))}});
    else if (!launch_.program.empty() && signs && !signs->folder.variable.empty())
      invocation_.note("cli-run-hidden-session", {{"agent", agent},
                                                  {"program", launch_.program},
                                                  {"variable", std::string(signs->folder.variable)}});
  }

  // Whatever happens here, the agent's status counts.
  void save(RunFolder& folder) {
    try {
      // Now with the exit code, which was not known when the folder was made.
      folder.write(entry_);
    } catch (const std::exception&) {  // the disk is full: what stands there says enough for later
    }
    try {
      // Neither server nor session: there is nothing to save later.
      if (!started_ && !has_sessions(folder)) return folder.remove();
      // The folder stays for a later run to save. Where the server was away from the start, the
      // user has heard of it already.
      if (!answers(server_, invocation_)) {  // nobody waits for that with an empty screen
        if (started_) invocation_.note("cli-run-saved-later");
        return;
      }
      ServerClient server(server_, invocation_.localizer, 60s);
      const SavedRun saved = save_run(folder, server, invocation_);
      // It may have complained of its arguments, or nothing was said.
      if (!saved.is_heard_of && entry_.exit_code == 0) tell_of_missing_session();
      else if (!saved.is_linked && saved.is_used && traits_of(entry_.agent).listens_from == HookEvent::session_start)
        invocation_.note("cli-run-not-told", {{"agent", std::string(label_of(entry_.agent))},
                                              {"server", display_server_url(server_)}});
      tell_of(saved);
      if (!saved.sessions.empty()) end_session(launch_, settings(), saved.sessions.back(), invocation_);
    } catch (const std::exception& error) {
      // The folder stays here, too. With other errors the run is also cancelled, so that the
      // workstream isn't held until its lease ends.
      if (is_server_away(error)) return invocation_.note("cli-run-saved-later");
      held_.cancel();  // nobody has to wait for this one
      invocation_.note("cli-run-not-saved", {{"error", describe(error)}});
    }
  }

  // For people. What a script runs says no more than its agent.
  void tell_of(const SavedRun& saved) const {
    if (!is_terminal(stderr)) return;
    // The last two sessions: the one that was left and the one that followed. The size check makes
    // the step back from the end valid.
    if (harness_->agent == AgentKind::claude_code && saved.sessions.size() > 1)
      invocation_.note("cli-run-cleared", {{"session", saved.sessions.end()[-2]}, {"next", saved.sessions.back()}});
    invocation_.note("cli-run-saved", {{"workstream", saved.workstream}, {"count", saved.events}});
  }

  // A copy, since opening the run may move the workstream's name within it.
  Launch launch_;
  const Invocation& invocation_;
  const ProcessEnv& env_;
  const Harness* harness_;
  std::vector<AgentKind> available_;  // to choose from
  const ServerTarget server_;
  RunEntry entry_;
  std::optional<managed_runs::Started> started_;  // nothing where the server was away
  HeldRun held_;
  std::optional<PlainWord> session_;        // that it goes on with
  std::optional<PlainWord> in_background_;  // where that runs
  std::string_view session_option_;  // that it needs for that
  std::string_view misleading_variable_;
  Briefing briefing_;
};

}  // namespace

// Without a named agent it is always a full run, as only that can choose one. Words that open no
// session are passed on with the environment unchanged.
Ran launch(const Launch& launch, const Invocation& invocation) {
  if (!launch.harness || opens_session(*launch.harness, launch.arguments)) return Run(launch, invocation).run();
  Arguments command = launch.arguments;
  command.insert(command.begin(), program_of(*launch.harness, launch.program));
  return {launch.harness, run_in_foreground(command, {}), std::nullopt};
}

}  // namespace orvane::cli
