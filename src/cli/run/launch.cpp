#include "cli/run/launch.h"

#include <algorithm>
#include <thread>

#include "base/error.h"
#include "base/foreground_program.h"
#include "base/pause.h"
#include "cli/agents/presence.h"
#include "cli/hook/managed_run.h"
#include "cli/hook/patience.h"
#include "cli/run/connect.h"
#include "cli/run/questions.h"
#include "cli/run/workstream.h"
#include "cli/transcripts/local_sessions.h"
#include "cli/transcripts/reading.h"
#include "core/agents/traits.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// The user looks at an empty screen until the server has answered.
constexpr auto longest_start = 5s;

class Run {
 public:
  Run(const Launch& launch, const Invocation& invocation)
      : launch_(launch), invocation_(invocation), env_(invocation.env), harness_(launch.harness),
        target_(agents_server(invocation, launch.directory, 2s)) {}

  Ran run() {
    if (harness_ && is_kept_out(launch_.directory, harness_->agent, invocation_))
      return {harness_, run_in_foreground(command(), {}), std::nullopt};
    // The agent should hear of what was cut off before.
    save_earlier_runs(invocation_, launch_.directory);
    if (!harness_) choose_latest();
    begin();
    // From here on somebody may end us at any moment: what began is in this folder.
    std::optional<RunFolder> kept;
    try {
      kept = RunFolder::create(invocation_.config.data_dir, entry_);
    } catch (const std::system_error& error) {
      invocation_.note("cli-run-no-folder", {{"error", error.what()}});
      cancel();
      return {harness_, run_in_foreground(command(), {}), std::nullopt};
    }
    RunFolder& folder = *kept;
    try {
      const std::jthread heartbeat([this](const std::stop_token& stop) { keep_lease(stop); });
      check_program();
      if (may_adopt_session()) adopt_session(folder);
      if (launch_.connects) connect_at_first_launch(*harness_, invocation_);
      entry_.exit_code = run_in_foreground(command(), environment(folder));
    } catch (...) {
      folder.remove();
      cancel();
      throw;
    }
    folder.write(entry_);
    save(folder);
    return {harness_, *entry_.exit_code, entry_.run_id ? entry_.workstream : std::nullopt};
  }

 private:
  ServerClient client(std::chrono::milliseconds timeout) const {
    return {target_, invocation_.localizer, timeout};
  }
  managed_runs::Started post(const hooks::StartRun& start) const {
    Patience patience(invocation_.config.data_dir, target_.url());
    const auto begin = std::chrono::steady_clock::now();
    const auto learn = [&](bool is_answered) { patience.learn(begin, is_answered); };
    try {
      const auto started =
          client(patience.of(longest_start)).post_json<managed_runs::Started>("/workstream/runs", start);
      learn(true);
      return started;
    } catch (const std::exception& error) {
      learn(!server_transport_failed(error));
      throw;
    }
  }

  Arguments command() const {
    Arguments words = launch_.arguments;
    if (launch_.trusts) words = with_trust(*harness_, std::move(words));
    if (entry_.session) words = with_session(*harness_, std::move(words), *entry_.session);
    words = in_own_process(*harness_, std::move(words), env_);
    words.insert(words.begin(), program());
    return words;
  }

  std::vector<std::string> environment(const RunFolder& folder) const {
    auto changes =
        ManagedRun{entry_.run_id ? entry_.run_id->text() : "", entry_.server, folder.sessions()}.environment();
    changes.push_back(workstream_ ? "ORVANE_WORKSTREAM_ID=" + workstream_->text() : "ORVANE_WORKSTREAM_ID");
    return changes;
  }

  // In a workstream in which nobody worked yet, people may want to go on with what they said before it was there.
  bool may_adopt_session() const {
    return is_untouched_ && launch_.harness && !launch_.fresh && !launch_.new_workstream && can_ask() &&
           is_conversation(*harness_, launch_.arguments) && !chooses_session(*harness_, launch_.arguments);
  }
  void adopt_session(RunFolder& folder) {
    constexpr std::size_t most = 8;
    auto sessions = transcripts::find_local_sessions(launch_.directory, std::chrono::steady_clock::now() + 2s, env_);
    std::erase_if(sessions, [&](const transcripts::LocalSession& each) { return each.agent != harness_->agent; });
    if (sessions.empty()) return;
    sessions.resize(std::min(sessions.size(), most));
    entry_.session = ask_for_session(*harness_, *entry_.workstream, sessions, invocation_);
    folder.write(entry_);
  }

  std::string program() const { return launch_.program.empty() ? std::string(harness_->program) : launch_.program; }

  // The server knows who worked in the workstream last. Elsewhere the latest conversation here tells.
  void choose_latest() {
    for (const Harness& harness : harnesses())
      if (agents::find_program(harness.program, env_)) available_.push_back(harness.agent);
    const transcripts::LocalSession* latest = nullptr;
    const auto sessions =
        transcripts::find_local_sessions(launch_.directory, std::chrono::steady_clock::now() + 5s, env_);
    for (const transcripts::LocalSession& session : sessions)
      if (std::ranges::count(available_, session.agent) > 0 && (!latest || latest->changed < session.changed))
        latest = &session;
    if (!latest) throw std::runtime_error(invocation_.localizer.text("cli-run-no-agent"));
    harness_ = &harness_of(latest->agent);
  }

  void check_program() const {
    const std::string name = program();
    if (name.find('/') != name.npos || agents::find_program(name, env_)) return;
    throw std::runtime_error(invocation_.localizer.text("cli-run-missing-program", {{"program", name}}));
  }

  void begin() {
    hooks::StartRun start;
    static_cast<hooks::CheckoutRequest&>(start) =
        checkout_request(launch_.directory, env_, launch_.workspace, launch_.project);
    start.cwd = launch_.directory;
    start.agent = harness_->agent;
    start.available_agents = available_;
    start.workstream = launch_.workstream;
    start.new_workstream = launch_.new_workstream;
    start.force_unlock = launch_.force_unlock;
    start.fresh = launch_.fresh;
    start.lease_owner = lease_owner(env_);
    entry_ = {.server = target_.url(),
              .workstream = launch_.new_workstream ? launch_.new_workstream : launch_.workstream,
              .agent = start.agent,
              .directory = start.cwd,
              .place = start.place,
              .started_at = now_micros()};
    try {
      take(start_or_make(start));
    } catch (const std::exception& error) {
      const bool is_away = server_transport_failed(error) || is_unknown_route(error);
      if (!is_away || launch_.requires_server)
        std::throw_with_nested(Context(invocation_.localizer.text(reason_for(error))));
      invocation_.note("cli-run-without-server", {{"server", display_server_url(target_)},
                                                  {"agent", std::string(label_of(start.agent))}});
    }
  }

  // What its user can do.
  static std::string_view reason_for(const std::exception& error) {
    const auto* refusal = find_in_chain<ServerResponseError>(error);
    if (refusal && refusal->body.find("workstream is already active") != std::string::npos) return "cli-run-busy";
    if (refusal && refusal->body.find("not found: managed workstream") != std::string::npos) return "cli-run-no-workstream";
    return "cli-run-not-started";
  }

  managed_runs::Started start_or_make(hooks::StartRun& start) const {
    try {
      return post(start);
    } catch (const std::exception& error) {
      if (!launch_.makes_missing || !is_json_not_found(error)) throw;
      start.new_workstream = std::exchange(start.workstream, std::nullopt);
      return post(start);
    }
  }

  void take(const managed_runs::Started& started) {
    entry_.run_id = started.run_id;
    entry_.workstream = started.workstream_name;
    workstream_ = started.workstream_id;
    is_untouched_ = !started.native_session_id && !started.previous_native_session;
    if (started.resolved_agent != harness_->agent) harness_ = &harness_of(started.resolved_agent);
    entry_.agent = harness_->agent;
    if (!started.native_session_id || chooses_session(*harness_, launch_.arguments)) return;
    // What a server says goes into a command line.
    const std::string& session = *started.native_session_id;
    if (session.starts_with('-')) return;
    check_native_session_id(Sanitizer(), session);
    const auto found =
        transcripts::find_local_session(entry_.agent, session, launch_.directory, env_);
    if (found) {
      entry_.session = session;
      entry_.source_cursor = started.source_cursor;
    }
  }

  void keep_lease(const std::stop_token& stop) const {
    if (!entry_.run_id) return;
    while (pause_for(30s, stop)) {
      try {
        client(10s).request("POST", "/workstream/runs/" + entry_.run_id->text() + "/heartbeat");
      } catch (const std::exception&) {  // the run is saved all the same
      }
    }
  }

  void cancel() const {
    if (!entry_.run_id) return;
    try {
      client(10s).request("POST", "/workstream/runs/" + entry_.run_id->text() + "/cancel");
    } catch (const std::exception&) {  // others wait for a while, then
    }
  }

  // Whatever happens here, the agent's status counts.
  void save(RunFolder& folder) {
    if (!entry_.run_id) {  // the next run brings it, or `orvane recover`
      if (!has_sessions(folder, env_)) folder.remove();
      return;
    }
    try {
      ServerClient server = client(60s);
      const SavedRun saved = save_run(folder, server, invocation_);
      if (!saved.is_heard_of && opens_session(*harness_, launch_.arguments))
        invocation_.note("cli-run-no-session", {{"agent", std::string(label_of(entry_.agent))},
                                                {"name", std::string(record::name(entry_.agent))}});
      else if (!saved.is_linked && saved.is_heard_of && traits_of(entry_.agent).listens_from)
        invocation_.note("cli-run-not-told", {{"agent", std::string(label_of(entry_.agent))},
                                              {"server", display_server_url(target_)}});
    } catch (const std::exception& error) {
      if (server_rejected(error)) cancel();  // nobody has to wait for this one
      if (server_unreachable(error)) invocation_.note("cli-run-saved-later");
      else invocation_.note("cli-run-not-saved", {{"error", describe(error)}});
    }
  }

  const Launch& launch_;
  const Invocation& invocation_;
  const ProcessEnv& env_;
  const Harness* harness_;
  std::vector<AgentKind> available_;  // to choose from
  const ServerTarget target_;
  RunEntry entry_;
  std::optional<Uuid> workstream_;
  bool is_untouched_ = false;
};

}  // namespace

Ran launch(const Launch& launch, const Invocation& invocation) {
  if (!launch.harness || opens_session(*launch.harness, launch.arguments)) return Run(launch, invocation).run();
  Arguments command = launch.arguments;
  command.insert(command.begin(), launch.program.empty() ? std::string(launch.harness->program) : launch.program);
  return {launch.harness, run_in_foreground(command, {}), std::nullopt};
}

}  // namespace orvane::cli
