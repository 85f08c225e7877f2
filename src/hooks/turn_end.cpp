/*
 * Tells whether an agent's turn ended normally, and carries a shortened form of its last answer
 * from the hook to the server inside the payload. On the hook's side excerpt_answer removes the
 * raw answer and may put an excerpt under a member of its own; on the server's side take_answer
 * removes that member again and returns its text. Both ask has_answered first, so the two sides
 * judge a turn by the same rules.
 */
#include "hooks/turn_end.h"

#include <algorithm>

#include "base/record.h"
#include "base/text.h"
#include "core/agents/payload_value.h"
#include "core/agents/traits.h"
#include "core/clean_text.h"
#include "hooks/payload_text.h"

namespace orvane::hooks {
namespace {

constexpr std::string_view excerpt_member = "_orvane_assistant";
constexpr std::size_t longest_answer = 64 * 1024;  // a longer one is no answer to a person
constexpr std::size_t longest_excerpt = 16 * 1024;

struct Excerpt {
  std::uint64_t version = 1;
  std::string excerpt;

  static const record::Table& table() {
    static const auto table = record::Table::of<Excerpt>("AssistantExcerpt", {
        record::required<&Excerpt::version>("version"),
        record::required<&Excerpt::excerpt>("excerpt"),
    }).refuses_unknown();
    // Built once, on the first call. Unknown members are refused, so an excerpt with anything
    // extra is read as none.
    return table;
  }
};

// Antigravity also stops to wait for its own tools.
bool has_antigravity_finished(const json::Value& payload) {
  // A missing member counts as not idle. The reason is compared without case and prefix:
  // "TERMINATION_REASON_MODEL_STOP" becomes "model_stop", which passes.
  const json::Value* is_idle = json::find(payload, "fullyIdle");
  std::string reason = text::ascii_lower(text::trim(json::text_of(payload, "terminationReason")));
  constexpr std::string_view prefix = "termination_reason_";
  if (reason.starts_with(prefix)) reason.erase(0, prefix.size());
  return is_idle && *is_idle == true && text::is_blank(json::text_of(payload, "error")) &&
         (reason == "model_stop" || reason == "no_tool_call");
}

bool has_answered(AgentKind agent, HookEvent event, const json::Value& payload) {
  // Other events than a stop never carry an answer, nor do agents whose traits say that they do
  // not tell it.
  if (event != HookEvent::stop || !traits_of(agent).tells_answer ||
      !turn_end(agent, payload).is_normal)
    return false;
  return agent != AgentKind::antigravity_cli || has_antigravity_finished(payload);
}

}  // namespace

TurnEnd turn_end(AgentKind agent, const json::Value& payload) {
  const std::string_view name = json::text_of(payload, "hook_event_name");
  if (name == "StopFailure")
    return {false, first_line(first_text(payload, {"error", "error_type"}))};
  if (name == "Interrupt") return {false, first_line(first_text(payload, {"reason"}))};
  if (json::text_of(payload, "hookName") == "agent_error")  // of Cline
    return {false, first_line(json::text_of(value_at(payload, "error"), "message"))};
  const std::string_view status = json::text_of(payload, "status");
  // The status is looked at for Cursor alone; other agents that come this far have ended normally,
  // whatever it says.
  return {agent != AgentKind::cursor || (status != "error" && status != "aborted")};
}

bool remove_answer(json::Value& payload) {
  json::Object* members = payload.if_object();
  if (!members) return false;
  std::size_t removed = 0;
  // All the names are tried, without stopping at the first, since a payload may hold several of
  // them.
  for (const char* name :
       {"last_assistant_message", "lastAssistantMessage", "prompt_response", "turn"})
    removed += members->erase(name);
  return removed > 0;
}

bool excerpt_answer(json::Value& payload, AgentKind agent, HookEvent event,
                    const Sanitizer& sanitizer) {
  std::string answer;
  if (has_answered(agent, event, payload))
    answer = json::text_of(payload, "last_assistant_message");
  // The answer was copied above, so it can go now, and it goes even when no excerpt follows.
  remove_answer(payload);
  if (answer.empty() || answer.size() > longest_answer) return false;
  // Cleaned before it is cut, since a secret split by the cut might no longer be recognised. There
  // is an object to write to, because a text was found in it.
  payload.get_object()[excerpt_member] = record::to_json(
      Excerpt{.excerpt = without_middle(sanitizer.clean(answer), longest_excerpt)});
  return true;
}

std::string take_answer(json::Value& payload, AgentKind agent, HookEvent event) {
  json::Object* members = payload.if_object();
  const json::Value* member = members ? members->if_contains(excerpt_member) : nullptr;
  if (!member) return {};
  // Copied, because erasing the member would leave the pointer dangling. It is erased before the
  // turn is judged, so it leaves the payload in either case.
  const json::Value taken = *member;
  members->erase(excerpt_member);
  if (!has_answered(agent, event, payload)) return {};
  try {
    Excerpt excerpt = record::from_json<Excerpt>(taken);
    return excerpt.version == 1 ? std::move(excerpt.excerpt) : "";
  } catch (const record::Error&) {
    return {};
  }
}

}  // namespace orvane::hooks
