/*
 * Stores the events of hooks in the outbox and decides when to send what waits there. keep also
 * remembers in waiting_ how much waits, and send_later judges by it whether a tool use is worth a
 * drain, so keep has to come first. send_now and send_later both use deliver, which drains the
 * queue of this server and notes in peer_ what has answered.
 */
#include "cli/hook/dispatch.h"

#include <algorithm>

#include "base/error.h"
#include "base/time.h"
#include "cli/hook/delivery.h"
#include "cli/hook/delivery_turn.h"
#include "cli/hook/drain.h"
#include "cli/hook/judged_event.h"
#include "hooks/query.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr auto longest_wait = 60s;

// Hooks that follow each other closely leave their events to one drain.
std::size_t most_waiting(const ProcessEnv& env) {
  constexpr std::size_t usual = 32;
  const auto text = env.text("ORVANE_HOOK_INCREMENTAL_THRESHOLD");
  const auto most = text ? hooks::read_number<std::size_t>(*text) : std::nullopt;
  return most && *most > 0 ? *most : usual;
}

}  // namespace

bool Dispatch::keep(std::string_view query, const json::Value& payload, std::string_view failure) {
  try {
    waiting_ = outbox_.add(query, payload);
    return true;
  } catch (const std::exception&) {
    // What has been sent makes room, in a full spool and on a full disk.
  }
  const bool is_there = is_server_there();
  try {
    // If this throws, the event isn't lost yet: the handler below still tries to send it directly.
    if (is_there) deliver(500ms);
    waiting_ = outbox_.add(query, payload);
    return true;
  } catch (const std::exception& error) {
    // Nothing can be written here, as in many containers. The server may be elsewhere.
    const std::string told = std::string(query) + doubt_query(query, payload, invocation_.env);
    if (is_there && outbox_.send(told, payload, patience_.of(1s))) return true;
    invocation_.note(failure, {{"error", describe(error)}});
    return false;
  }
}

// Takes a moment to find out, where looking through a full spool takes a hundred times as long.
bool Dispatch::is_server_there() const {
  const auto begin = std::chrono::steady_clock::now();
  const auto answer = HookClient().get(outbox_.server() + "/healthz", "", patience_.of(500ms));
  patience_.learn(begin, answer.status != 0);
  // An error status will do as well: only 0 means that no answer came.
  return answer.status != 0;
}

void Dispatch::deliver(std::chrono::milliseconds limit) {
  // One event never gets more than the whole delivery: with a limit of 250ms and the usual 3s,
  // patience_ is asked for 250ms.
  const std::chrono::milliseconds for_one_event =
      minutes_or(invocation_.env, "ORVANE_HOOK_DRAIN_TIMEOUT_MINUTES", 3s);
  const auto begin = std::chrono::steady_clock::now();
  const DrainReport report = drain(invocation_,
                                   {.all = patience_.of(limit),
                                    .one_event = patience_.of(std::min(limit, for_one_event)),
                                    .turn = patience_.of(limit)},
                                   outbox_.queue());
  // While another process serves the queue, the report says nothing about how the server answers,
  // so nothing is learned from it.
  if (report.busy == 0) patience_.learn(begin, report.delivered > 0 || report.waiting == 0);
  if (report.delivered > 0) peer_ = Peer::orvane;
  for (const DeliveryTrouble& trouble : report.troubles) {
    // Comes after the check for delivered events, so a stranger found in the same drain has the
    // last word.
    if (trouble.kind == DeliveryTrouble::Kind::other_program) peer_ = Peer::stranger;
    if (trouble.kind != DeliveryTrouble::Kind::away) tell_of(trouble, invocation_);
  }
}

void Dispatch::send_now(std::chrono::milliseconds limit) {
  try {
    deliver(limit);
  } catch (const std::exception& error) {
    invocation_.note("cli-hook-no-drain", {{"error", describe(error)}});
  }
}

bool Dispatch::is_due(HookEvent kind) const {
  using enum HookEvent;
  if (kind == session_start)
    return spool::count(invocation_.config.data_dir) > 0;  // also for other servers
  if (kind != post_tool_use)
    return kind == user_prompt || kind == stop || kind == session_end || kind == pre_compact;
  // Has to come before the remainder below: 0 % 32 is 0 and would count as due.
  if (waiting_.events == 0) return false;
  const auto waited =
      std::chrono::microseconds(now_micros()) - std::chrono::milliseconds(waiting_.oldest_ms);
  // With the usual 32, a drain is due at 32 waiting events, at 64 and so on. In between, an event
  // that has waited for over a minute makes it due, unless the queue had a turn within that
  // minute; otherwise each further tool use would start a drain while the server is away.
  return waiting_.events % most_waiting(invocation_.env) == 0 ||
         (waited > longest_wait && !was_delivered_lately(outbox_.queue(), longest_wait));
}

void Dispatch::send_later(AgentKind agent, HookEvent kind) {
  try {
    if (!is_due(kind)) return;
    if (agent == AgentKind::zero) {  // it ends whatever its hooks leave behind
      // A drain in the background would end with the hook, so the agent waits for it here: up to
      // 20s when the session ends, 250ms at the other events that are due.
      if (kind != HookEvent::user_prompt && kind != HookEvent::session_start)
        deliver(kind == HookEvent::session_end ? 20s : 250ms);
      return;
    }
    // The background drain serves all servers; the fallback serves only the queue of this one.
    if (!start_drain(invocation_.config.data_dir)) deliver(250ms);
  } catch (const std::exception& error) {
    invocation_.note("cli-hook-no-drain", {{"error", describe(error)}});
  }
}

}  // namespace orvane::cli
