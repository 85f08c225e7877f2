// What agents have written down of their sessions, told in the way in which their hooks tell it, and besides all that
// they have said between.
#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::transcripts {

struct Event {
  HookEvent kind = HookEvent::user_prompt;  // or pre_tool_use, post_tool_use, stop
  std::string id{};    // Names it for ever: servers know by it what they have.
  std::string text{};  // of a prompt, or an answer
  // An answer ends the agent's turn, or was said before a tool, or before more words. `said_before`: what the agent has
  // said right before it, as a part of the same answer.
  bool ends_turn = true;
  std::string said_before{};
  bool is_unheard = false;  // a prompt that no hook tells
  bool is_cut_off = false;  // a turn without an answer: its user has stopped the agent
  // Of a tool.
  std::string tool{};
  json::Value input{};
  std::string call{};
  json::Object result{};  // members that the hook's payload has beside these
  bool has_failed = false;

  std::string time{};       // as RFC 3339; empty where nobody knows it
  std::string directory{};  // empty where it is the session's own
};

// Each agent has its own records. Whoever reads them says here what is in them, in their order; what comes out are
// the events that the agent would have reported.
class Teller {
 public:
  using Take = std::function<void(Event&&)>;
  Teller(AgentKind agent, Take take, std::string session = {})
      : agent_(agent), take_(std::move(take)), session_(std::move(session)) {}

  // For files that tell of several.
  const std::string& session() const { return session_; }

  // All that follows is from this record, until the next one. `record` is its lasting name.
  void begin(std::string_view record, std::string_view time);
  // Where the time is not the record's "timestamp".
  void happened_at(std::string time) { time_ = std::move(time); }
  // Until something else is said.
  void works_in(std::string_view directory);

  // `part` is the place within the record. It is a part of the event's id, so it must never change.
  // Texts that the agent, or a program around it, has put into the user's turn are left out.
  void prompt(std::string_view text, std::size_t part = 0) { prompt(text, part, false); }
  // The same where the agent's hooks are silent.
  void unheard_prompt(std::string_view text, std::size_t part) { prompt(text, part, true); }
  void answer(std::string_view text, std::size_t part = 0);
  // The user has stopped the agent.
  void cut_off();
  void call(std::string_view tool, json::Value input, std::string_view id, std::size_t part = 0);
  // `told`: as the agent's hooks tell it, with their names.
  void result(std::string_view call, json::Object told, bool has_failed, std::size_t part = 0);

  // The session does nothing more.
  void end();

 private:
  struct Call {
    std::string tool;
    json::Value input;
  };
  Event event(HookEvent kind, std::string_view what, std::size_t part) const;
  void take(Event event);
  void prompt(std::string_view text, std::size_t part, bool is_unheard);
  void go_on();

  const AgentKind agent_;
  const Take take_;
  const std::string session_;
  std::string record_;
  std::string time_;
  std::string directory_;
  std::map<std::string, Call, std::less<>> open_calls_;
  // Whether it ends the turn, what follows tells.
  std::optional<Event> last_answer_;
  std::unordered_set<std::string> told_;  // some agents write a record again when they know more
};

}  // namespace orvane::transcripts
