/*
 * Gets a workstream from the server for one run, keeps it while the agent works and gives it back
 * if that comes to nothing. Opening goes through layers: the choice of project, then selecting or
 * making the workstream, then waiting for its holder, then a single request. Errors travel back up
 * the same way, and each layer handles those that it can do something about. A lock around the
 * request lets a cancel from elsewhere see the run that is just being opened. Later a thread sends
 * heartbeats and stores its complaints until the agent has left the screen.
 */
#include "cli/run/opening.h"

#include <algorithm>
#include <fmt/chrono.h>

#include "base/error.h"
#include "base/foreground_program.h"
#include "base/pause.h"
#include "base/text.h"
#include "cli/hook/patience.h"
#include "cli/workstreams/known_checkouts.h"
#include "cli/workstreams/project_choice.h"
#include "cli/workstreams/questions.h"
#include "cli/workstreams/workstream.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// The user looks at an empty screen until the server has answered.
constexpr auto longest_start = 5s;

// --- Refusals ------------------------------------------------------------------------------------

// The words of the route, where it has answered so.
std::string refusal_in(const std::exception& error, int status) {
  // Searches nested errors as well. Empty also when the status is another one or the body has no
  // "error" text, so callers can compare without further checks.
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  if (!refusal || refusal->status != status) return {};
  return std::string(json::text_of(json::parse_or_null(refusal->body), "error"));
}

// Rests on the server's wording, since a 404 alone may also mean that the route is missing.
bool is_missing_workstream(const std::exception& error) {
  return refusal_in(error, 404).find("managed workstream '") != std::string::npos;
}

// Whose the workstream is for now.
struct Holder {
  std::string launcher;
  Micros until;

  // Nothing for one on another machine.
  std::optional<std::string> process(const ProcessEnv& env) const {
    // Our own name shows how names on this machine begin, up to the last colon. If ours were
    // "box:41", then "box:" is the machine: "box:57" gives "57", and "den:57" gives nothing.
    const std::string own = lease_owner(env);
    const std::string machine = own.substr(0, own.rfind(':') + 1);
    return launcher.starts_with(machine) ? std::optional(launcher.substr(machine.size())) : std::nullopt;
  }
  // For a holder on another machine this and is_gone are both false, as nothing can be said about
  // it from here.
  bool is_there(const ProcessEnv& env) const {
    const auto own = process(env);
    return own && !program_words(*own).empty();
  }
  // Killed, or gone on without the server when that was too slow to answer.
  bool is_gone(const ProcessEnv& env) const {
    const auto own = process(env);
    return own && has_ended(*own);
  }
  bool has_agent(const ProcessEnv& env) const {
    const auto own = process(env);
    return own && runs_others(*own);
  }
};

// Takes the holder and the end of the lease out of the refusal's sentence: what stands between the
// two fixed parts is the launcher, and the rest is the time. If a piece doesn't fit, there is no
// holder, and open_when_free passes the error on instead of waiting.
std::optional<Holder> holder_in(const std::exception& error) {
  constexpr std::string_view beginning = "workstream is already active: owned by ", middle = " until ";
  const std::string refusal = refusal_in(error, 409);
  const std::size_t end = refusal.find(middle);
  if (!refusal.starts_with(beginning) || end == refusal.npos) return std::nullopt;
  const auto until = parse_rfc3339(refusal.substr(end + middle.size()));
  if (!until) return std::nullopt;
  return Holder{refusal.substr(beginning.size(), end - beginning.size()), *until};
}

// On their own clock.
std::string time_of_day(Micros instant) {
  return fmt::format("{:%H:%M:%S}", fmt::localtime(static_cast<std::time_t>(instant / micros_per_second)));
}

// What its user can do.
std::string_view reason_for(const std::exception& error) {
  // The most precise reason comes first; what fits none is just "not started".
  if (holder_in(error)) return "cli-run-busy";
  if (is_unknown_project(error)) return "cli-run-no-project";
  return is_missing_workstream(error) ? "cli-run-no-workstream" : "cli-run-not-started";
}

// What may be wrong when something answers, but not as our server does.
std::string_view hint_on(const std::exception& error, const ServerTarget& server, const Localizer& localizer) {
  // No hint where nothing answered at all, or where the address can't be read.
  if (server_transport_failed(error) || !Url::parse(server.url())) return {};
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  const int status = refusal ? refusal->status : 0;
  // Only a 404, a 405 or a redirect suggests a wrong address. With another status the answer
  // speaks for itself.
  if (refusal && status != 404 && status != 405 && (status < 300 || status > 399)) return {};
  try {
    // Asks the same address whether our server is there. If this request fails on its way, nothing
    // is known and no hint is given; if the answer isn't the expected document, something else is
    // listening.
    ServerClient(server, localizer, 2s).check_health_document();
  } catch (const http::ClientError&) {
    return {};
  } catch (const std::exception&) {
    return "cli-http-launch-endpoint-hint";
  }
  if (!refusal) return "cli-http-launch-response-hint";
  // The server is ours. If the refusal has words of its own, such as a missing workstream, they
  // say more than a hint; without them the route is in doubt.
  return refusal_in(error, status).empty() ? "cli-http-launch-route-hint" : "";
}

}  // namespace

// -------------------------------------------------------------------------------------------------

hooks::StartRun run_request(const Launch& launch, AgentKind agent, const std::vector<AgentKind>& available,
                            const ProcessEnv& env) {
  hooks::StartRun request;
  // Fills only the part of the request that describes the checkout; the fields of the run follow.
  static_cast<hooks::CheckoutRequest&>(request) =
      checkout_request(launch.directory, env, launch.workspace, launch.project);
  request.cwd = launch.directory;
  request.agent = agent;
  request.available_agents = available;
  request.workstream = launch.workstream;
  request.new_workstream = launch.new_workstream;
  request.force_unlock = launch.force_unlock;
  request.fresh = launch.fresh;
  request.lease_owner = lease_owner(env);
  return request;
}

// Returns nothing when the agent may start without the server, and throws when it may not. It may
// also change the launch, in open_or_make.
std::optional<managed_runs::Started> HeldRun::open(hooks::StartRun request, Launch& launch) {
  request.former_worktree_fingerprint =
      KnownCheckouts(invocation_.config.data_dir, server_).former_tree(launch.directory);
  const TypedProject named{launch.workspace, launch.project, launch.project_id};
  ProjectChoice project(request, named, server_, invocation_);
  try {
    // Asked before the project is resolved, to be told once that has worked.
    const bool begins_project = project.begins_one();
    auto started = project.resolve(can_ask(), [&](const hooks::CheckoutRequest& checkout) {
      // Replaces the checkout's part with what the choice of project settled on, and leaves the
      // rest of the request as it is.
      static_cast<hooks::CheckoutRequest&>(request) = checkout;
      return open_or_make(request, launch);
    });
    if (project.id()) {
      if (!started.resolved_project) {
        // The run is already open at the server, so it is given back before the refusal.
        cancel();
        throw std::runtime_error(invocation_.localizer.text("cli-run-project-not-confirmed"));
      }
      project.remember(*started.resolved_project);
    }
    if (begins_project) invocation_.note("cli-run-new-project", {{"project", *launch.project}});
    // Begins only when the project is confirmed. The thread has its own copy of the id, since
    // cancel takes the member's value away.
    heartbeat_ = std::jthread([this, run = started.run_id](const std::stop_token& stop) { keep_alive(run, stop); });
    return started;
  } catch (const std::exception& error) {
    const bool is_away = is_server_away(error) || is_server_in_trouble(error);
    // Going on without a server is allowed only when it is away or in trouble, the user didn't
    // insist on it, and no project was chosen by its id, which couldn't be confirmed.
    if (!is_away || launch.requires_server || project.id())
      std::throw_with_nested(Context(invocation_.localizer.text(
          is_away && !launch.requires_server ? "cli-run-project-needs-server" : reason_for(error))));
    // A wrong name, certificate or data directory doesn't go by itself, nor does a full disk.
    const bool is_silent = server_unreachable(error) && server_.unserved.empty();
    invocation_.note(is_silent                 ? "cli-run-without-server"
                     : is_server_away(error)   ? "cli-run-server-out-of-reach"
                                               : "cli-run-server-in-trouble",
                     {{"server", display_server_url(server_)},
                      {"agent", std::string(label_of(request.agent))},
                      {"error", text::shortened_to_characters(error_chain(error).back(), 200)}});
    return std::nullopt;
  }
}

// Select, make, select again: with makes_missing a name that isn't there is made, and if somebody
// else was quicker, theirs is taken.
managed_runs::Started HeldRun::open_or_make(const hooks::StartRun& request, Launch& launch) {
  const auto select = [&] {
    auto started = open_when_free(request);
    if (launch.makes_missing) invocation_.note("cli-run-selected", {{"workstream", started.workstream_name}});
    return started;
  };
  try {
    return select();
  } catch (const std::exception& error) {
    if (!launch.makes_missing || !is_missing_workstream(error)) throw;
  }
  hooks::StartRun anew = request;
  // Moves the name from the one to be found to the one to be made, so the request never carries
  // both.
  anew.new_workstream = std::exchange(anew.workstream, std::nullopt);
  try {
    auto started = open_when_free(anew);
    // The launch follows only after success. After a failure it still says what the user asked
    // for.
    launch.new_workstream = std::exchange(launch.workstream, std::nullopt);
    invocation_.note("cli-run-created", {{"workstream", started.workstream_name}});
    return started;
  } catch (const std::exception& error) {
    // Another error than the name being taken is not ours to settle.
    if (!refusal_in(error, 409).ends_with("already exists; select it with --workstream")) throw;
  }
  return select();  // another launcher has just made it
}

// Whoever has it may just be done; or they have gone without a word, and it is free when their lease ends. Nobody waits for
// an agent that works.
managed_runs::Started HeldRun::open_when_free(hooks::StartRun request) {
  const ProcessEnv& env = invocation_.env;
  // Outside the loop, so that the user is told once over both rounds.
  bool is_told = false;
  const auto try_for_a_while = [&] {
    const auto end = std::chrono::steady_clock::now() + 5s;
    // Each "continue" passes through the pause, so at 250 ms there are at most about twenty tries
    // in the five seconds.
    for (int tries = 1;; ++tries, pause_for(250ms, {})) {
      try {
        return post(request);
      } catch (const std::exception& error) {
        const auto holder = holder_in(error);
        if (!holder || std::chrono::steady_clock::now() >= end) throw;
        // The holder's process has ended, so its lease may be broken. This is done once: if the
        // request was already forced and still fails, the ordinary rules below apply.
        if (holder->is_gone(env) && !std::exchange(request.force_unlock, true)) continue;
        if (tries == 1) continue;  // git may be the last that it runs
        // An agent at work may take hours, so the refusal goes out at once.
        if (holder->has_agent(env)) throw;
        if (!std::exchange(is_told, true)) invocation_.note("cli-run-busy-for-now");
      }
    }
  };
  try {
    return try_for_a_while();
  } catch (const std::exception& error) {
    const auto holder = holder_in(error);
    // Never below zero, even when the lease ran out on our clock in the meantime.
    const Micros left = holder ? std::max<Micros>(holder->until - now_micros(), 0) : 0;
    // Waits only for a holder that doesn't run here, with somebody at the terminal, and for at
    // most 100 seconds. Otherwise the refusal stands.
    if (!holder || holder->is_there(env) || !can_ask() || left > 100 * micros_per_second) throw;
    // A second to spare, then rounded up: 2.3 seconds left become 3.3 and so a wait of 4.
    const auto wait = std::chrono::ceil<std::chrono::seconds>(std::chrono::microseconds(left) + 1s);
    invocation_.note("cli-run-waiting-for-lease",
                     {{"owner", holder->launcher}, {"until", time_of_day(holder->until)}, {"seconds", wait.count()}});
    pause_for(wait, {});
  }
  try {
    // The lease should be over now. If someone still holds the workstream, the error says that
    // waiting didn't help.
    return try_for_a_while();
  } catch (const std::exception& error) {
    if (!holder_in(error)) throw;
    std::throw_with_nested(Context(invocation_.localizer.text("cli-run-still-held")));
  }
}

// One request, without another try. How long it took, and whether an answer came, goes into the
// patience kept for this server.
managed_runs::Started HeldRun::post(const hooks::StartRun& request) {
  Patience patience(invocation_.config.data_dir, server_.url());
  const auto begin = std::chrono::steady_clock::now();
  const auto learn = [&](bool is_answered) { patience.learn(begin, is_answered); };
  try {
    // Held until the run's id is stored. A cancel meanwhile waits for it, instead of finding no
    // run and leaving one open. It is released before the errors are looked at, which may take
    // another request.
    const std::lock_guard lock(asking_);
    auto started = ServerClient(server_, invocation_.localizer, patience.of(longest_start))
                       .post_json<managed_runs::Started>("/workstream/runs", request);
    run_ = started.run_id;
    learn(true);
    return started;
  } catch (const std::exception& error) {
    // A refusal is an answer, too; only a failed transport counts as silence.
    learn(!server_transport_failed(error));
    const std::string_view hint = hint_on(error, server_, invocation_.localizer);
    if (hint.empty()) throw;
    // Other advice on the refusal is for commands that ask for less.
    const auto* refusal = find_in_chain<ServerResponseError>(error);
    return in_context(invocation_.localizer.text(hint, {{"value0", display_server_url(server_)}}),
                      [&]() -> managed_runs::Started {
                        // Throws a plain copy, so that the status and body can still be found
                        // further up, while the advice around it is left behind.
                        if (refusal) throw ServerResponseError(*refusal);
                        throw;
                      });
  }
}

void HeldRun::cancel() {
  // What the server is just opening is to be given back, too.
  const std::unique_lock lock(asking_, 2s);
  // Without the lock within two seconds, or without a run, there is nothing that could be given
  // back.
  if (!lock || !run_) return;
  ServerClient server(server_, invocation_.localizer);
  // One limit for all tries together, so that ending never takes much longer than that.
  server.end_at(std::chrono::steady_clock::now() + 5s);
  // Takes the id out first, so a second cancel does nothing.
  const std::string route = "/workstream/runs/" + std::exchange(run_, std::nullopt)->text() + "/cancel";
  // Three tries, with a quarter and a half second between them, and no pause after the last.
  for (const auto pause : {250ms, 500ms, 0ms}) {
    try {
      server.request("POST", route);
      return;
    } catch (const std::exception&) {  // it may just be starting anew
      pause_for(pause, {});
    }
  }
  invocation_.note("cli-run-not-given-back");
}

// --- While the agent works -----------------------------------------------------------------------

void HeldRun::keep_alive(const Uuid& run, const std::stop_token& stop) {
  const Localizer& localizer = invocation_.localizer;
  const std::string route = "/workstream/runs/" + run.text() + "/heartbeat";
  std::string_view trouble;  // of the last one
  // The pause heeds the stop, so the end of a run doesn't have to wait for the full 30 seconds.
  while (pause_for(30s, stop)) {
    std::string_view now;
    std::string reason;
    try {
      ServerClient(server_, localizer, 10s).request("POST", route);
    } catch (const std::exception& error) {
      now = server_rejected(error) ? "cli-run-heartbeat-refused" : "cli-run-heartbeat-unanswered";
      reason = describe(error);
    }
    // Only a change is worth a line: refused, refused, answered gives two, the refusal and the
    // recovery. As it begins with no trouble, a good first heartbeat says nothing.
    if (std::exchange(trouble, now) == now) continue;
    // The list is shared with tell_of_troubles. Nothing is printed here, or it would run across
    // the agent's screen.
    const std::lock_guard lock(telling_);
    troubles_.push_back(localizer.text(now.empty() ? "cli-run-heartbeat-restored" : now, {{"error", reason}}));
  }
}

void HeldRun::tell_of_troubles() {
  const std::lock_guard lock(telling_);
  // The first and the last are shown, with a count between them: of five, three are left out. A
  // single one is both first and last, and is printed once.
  const std::size_t left_out = troubles_.size() > 2 ? troubles_.size() - 2 : 0;
  for (std::size_t i = 0; i < troubles_.size(); ++i) {
    if (i == 0 || i + 1 == troubles_.size()) std::fputs((terminal_safe_line(troubles_[i]) + "\n").c_str(), stderr);
    if (i == 0 && left_out > 0) invocation_.note("cli-run-more-troubles", {{"count", left_out}});
  }
  // Emptied under the same lock, so that another call doesn't tell them again.
  troubles_.clear();
}

}  // namespace orvane::cli
