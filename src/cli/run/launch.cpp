#include "cli/run/launch.h"

#include <algorithm>
#include <atomic>

#include "base/end_signals.h"
#include "base/error.h"
#include "base/files.h"
#include "base/foreground_program.h"
#include "base/terminal.h"
#include "cli/agents/presence.h"
#include "cli/hook/managed_run.h"
#include "cli/run/connect.h"
#include "cli/run/crush.h"
#include "cli/run/ending.h"
#include "cli/run/history.h"
#include "cli/run/known_checkouts.h"
#include "cli/run/opening.h"
#include "cli/run/saving.h"
#include "cli/run/session_choice.h"
#include "cli/run/workstream.h"
#include "cli/transcripts/local_sessions.h"
#include "core/agents/traits.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

class Run {
 public:
  Run(const Launch& launch, const Invocation& invocation)
      : launch_(launch), invocation_(invocation), env_(invocation.env), harness_(launch.harness),
        server_(agents_server(invocation, launch.directory, 2s)), held_(server_, invocation) {}

  Ran run() {
    if (launch_.fresh && harness_ && chooses_session(*harness_, launch_.arguments))
      throw std::runtime_error(invocation_.localizer.text("cli-run-fresh-conflict"));
    if (harness_ && is_kept_out(launch_.directory, harness_->agent, invocation_)) return run_alone();
    // The agent should hear of what was cut off before.
    save_earlier_runs(invocation_, launch_.directory);
    if (!harness_) choose_latest();
    std::optional<RunFolder> kept;
    std::atomic<RunFolder*> begun = nullptr;
    std::optional<BeforeTheEnd> giving_back(std::in_place, [&] {
      std::fputs("\n", stderr);
      invocation_.note("cli-run-interrupted");
      held_.cancel();
      if (RunFolder* folder = begun) folder->remove();
    });
    open();
    KnownCheckouts(invocation_.config.data_dir, server_).add(launch_.directory);
    // From here on somebody may end us at any moment: what began is in this folder.
    try {
      kept = RunFolder::create(invocation_.config.data_dir, entry_);
    } catch (const std::system_error& error) {
      invocation_.note("cli-run-no-folder", {{"error", error.what()}});
      held_.cancel();
      giving_back.reset();
      return run_alone();
    }
    RunFolder& folder = *kept;
    begun = &folder;
    try {
      require_program(*harness_, launch_.program, invocation_);
      if (started_) resume_session(folder);
      if (started_) write_history(folder);
      if (started_ && harness_->agent == AgentKind::crush) write_news(folder);
      if (launch_.connects) connect_at_first_launch(*harness_, settings(), invocation_);
      giving_back.reset();
      entry_.exit_code = run_in_foreground(command(), environment(folder));
    } catch (...) {
      folder.remove();
      held_.cancel();
      throw;
    }
    held_.tell_of_troubles();
    accept_news();
    save(folder);
    return {harness_, *entry_.exit_code, started_ ? entry_.workstream : std::nullopt};
  }

 private:
  Ran run_alone() const { return {harness_, run_in_foreground(command(), {}), std::nullopt}; }

  // The server knows who worked in the workstream last. Elsewhere the latest conversation here tells.
  void choose_latest() {
    for (const Harness* harness : installed_harnesses(env_)) available_.push_back(harness->agent);
    const transcripts::LocalSession* latest = nullptr;
    const auto sessions =
        transcripts::find_local_sessions(launch_.directory, std::chrono::steady_clock::now() + 5s, env_);
    for (const transcripts::LocalSession& session : sessions)
      if (std::ranges::count(available_, session.agent) > 0 && (!latest || latest->changed < session.changed))
        latest = &session;
    if (latest) {
      harness_ = &harness_of(latest->agent);
      return;
    }
    std::string missing;
    for (const Harness& harness : harnesses())
      if (std::ranges::count(sessions, harness.agent, &transcripts::LocalSession::agent) > 0)
        missing.append(missing.empty() ? "" : ", ").append(harness.program);
    throw std::runtime_error(
        invocation_.localizer.text(missing.empty() ? "cli-run-no-agent" : "cli-run-no-programs", {{"names", missing}}));
  }

  std::string program() const { return launch_.program.empty() ? std::string(harness_->program) : launch_.program; }

  const agents::Agent& settings() const { return settings_of(*harness_, program(), invocation_); }

  void open() {
    const hooks::StartRun request = run_request(launch_, harness_->agent, available_, env_);
    entry_ = {.server = server_.url(),
              .workstream = launch_.new_workstream ? launch_.new_workstream : launch_.workstream,
              .agent = request.agent,
              .directory = request.cwd,
              .store = transcripts::store_of(harness_->agent, env_),
              .place = request.place,
              .started_at = now_micros()};
    started_ = held_.open(request, launch_);
    if (!started_) return;
    entry_.run_id = started_->run_id;
    entry_.workstream = started_->workstream_name;
    if (started_->resolved_agent != harness_->agent) harness_ = &harness_of(started_->resolved_agent);
    entry_.agent = harness_->agent;
    entry_.store = transcripts::store_of(harness_->agent, env_);
  }

  void resume_session(RunFolder& folder) {
    const auto session = session_to_resume(launch_, *harness_, *started_, entry_.server, invocation_);
    if (!session) return;
    entry_.session = session->id;
    entry_.source_cursor = session->source_cursor;
    in_background_ = session->in_background;
    session_option_ = session->option;
    if (!session->misleading_variable.empty()) {
      context_.emplace_back(session->misleading_variable);
      entry_.store = transcripts::usual_store_of(harness_->agent, env_);
    }
    folder.write(entry_);
  }

  // Of the agent before. It goes on without that, too.
  void write_history(const RunFolder& folder) {
    const auto& previous = started_->previous_native_session;
    if (!previous) return;
    try {
      const std::string history = history_of(*previous, entry_.server, launch_.directory, invocation_);
      if (history.empty()) return;
      const std::filesystem::path file = folder.context() / "history.md";
      files::append(file, history);
      context_.push_back("ORVANE_PREVIOUS_SESSION_HISTORY=" + file.native());
    } catch (const std::exception& error) {
      invocation_.note("cli-run-without-history",
                       {{"agent", std::string(record::name(previous->agent))}, {"error", describe(error)}});
    }
  }

  // Crush hears nothing from its hooks.
  void write_news(const RunFolder& folder) {
    try {
      const auto answer = ServerClient(server_, invocation_.localizer, 10s).request("POST", route("context"));
      const auto news = record::from_json<hooks::RunContext>(json::parse(answer.body)).context;
      if (!news) return;
      const std::filesystem::path configuration = folder.context() / "crush";
      write_crush_configuration(configuration, crush_configuration(launch_.directory, env_), *news);
      context_.push_back("CRUSH_GLOBAL_CONFIG=" + configuration.native());
      is_told_ = true;
    } catch (const std::exception& error) {
      if (!is_server_away(error))
        std::throw_with_nested(Context("loading the managed context for Crush; the agent was not started"));
    }
  }

  void accept_news() const {
    if (!is_told_) return;
    try {
      ServerClient(server_, invocation_.localizer, 10s).request("POST", route("context/accept"));
    } catch (const std::exception&) {
      invocation_.note("cli-run-told-again", {{"harness", std::string(harness_->name)}});
    }
  }

  std::string route(std::string_view what) const {
    return "/workstream/runs/" + started_->run_id.text() + "/" + std::string(what);
  }

  Arguments command() const {
    if (in_background_ && is_conversation(*harness_, launch_.arguments)) return {program(), "attach", *in_background_};
    Arguments words = launch_.arguments;
    if (in_background_) words.insert(words.begin(), "--fork-session");  // a single question gets a copy of it
    if (launch_.trusts) words = with_trust(*harness_, std::move(words));
    if (entry_.session) words = with_session(*harness_, std::move(words), *entry_.session);
    if (!session_option_.empty()) words = with_options(*harness_, std::move(words), session_option_);
    words = in_own_process(*harness_, std::move(words), settings(), env_);
    words.insert(words.begin(), program());
    return words;
  }

  std::vector<std::string> environment(const RunFolder& folder) const {
    auto changes = ManagedRun{started_ ? started_->run_id.text() : "", entry_.server, folder.sessions()}.environment();
    changes.push_back(started_ ? "ORVANE_WORKSTREAM_ID=" + started_->workstream_id.text() : "ORVANE_WORKSTREAM_ID");
    changes.push_back("ORVANE_PREVIOUS_SESSION_HISTORY");  // of a run in which this one was typed
    changes.insert(changes.end(), context_.begin(), context_.end());
    return changes;
  }

  // Whatever happens here, the agent's status counts.
  void save(RunFolder& folder) {
    try {
      folder.write(entry_);
    } catch (const std::exception&) {  // the disk is full: what stands there says enough for later
    }
    try {
      if (!started_) {  // the next run brings it, or `orvane recover`
        if (!has_sessions(folder)) folder.remove();
        return;
      }
      ServerClient server(server_, invocation_.localizer, 60s);
      const SavedRun saved = save_run(folder, server, invocation_);
      // It may have complained of its arguments, or nothing was said.
      if (!saved.is_heard_of && entry_.exit_code == 0 && !is_connected(settings(), env_))
        invocation_.note("cli-run-no-session", {{"agent", std::string(label_of(entry_.agent))},
                                                {"name", std::string(record::name(entry_.agent))}});
      else if (!saved.is_linked && saved.events > 0 && traits_of(entry_.agent).listens_from == HookEvent::session_start)
        invocation_.note("cli-run-not-told", {{"agent", std::string(label_of(entry_.agent))},
                                              {"server", display_server_url(server_)}});
      tell_of(saved);
      if (!saved.sessions.empty()) end_session(launch_, settings(), saved.sessions.back(), invocation_);
    } catch (const std::exception& error) {
      if (is_server_away(error)) return invocation_.note("cli-run-saved-later");
      held_.cancel();  // nobody has to wait for this one
      invocation_.note("cli-run-not-saved", {{"error", describe(error)}});
    }
  }

  // For people. What a script runs says no more than its agent.
  void tell_of(const SavedRun& saved) const {
    if (!is_terminal(stderr)) return;
    if (harness_->agent == AgentKind::claude_code && saved.sessions.size() > 1)
      invocation_.note("cli-run-cleared", {{"session", saved.sessions.end()[-2]}, {"next", saved.sessions.back()}});
    invocation_.note("cli-run-saved", {{"workstream", saved.workstream}, {"count", saved.events}});
  }

  Launch launch_;
  const Invocation& invocation_;
  const ProcessEnv& env_;
  const Harness* harness_;
  std::vector<AgentKind> available_;  // to choose from
  const ServerTarget server_;
  RunEntry entry_;
  std::optional<managed_runs::Started> started_;  // nothing where the server was away
  HeldRun held_;
  std::optional<std::string> in_background_;  // the session that it goes on with
  std::string_view session_option_;  // that it needs for that
  std::vector<std::string> context_;  // variables that name what we have written for the agent
  bool is_told_ = false;  // there, what others did
};

}  // namespace

Ran launch(const Launch& launch, const Invocation& invocation) {
  if (!launch.harness || opens_session(*launch.harness, launch.arguments)) return Run(launch, invocation).run();
  Arguments command = launch.arguments;
  command.insert(command.begin(), launch.program.empty() ? std::string(launch.harness->program) : launch.program);
  return {launch.harness, run_in_foreground(command, {}), std::nullopt};
}

}  // namespace orvane::cli
