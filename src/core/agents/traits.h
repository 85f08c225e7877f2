// In what coding agents differ while they work: whose sessions their events belong to, where a
// tool's result stands, and which answers of a hook their models get to read. A row for each agent
// that does otherwise than most; whatever depends on the agent reads it here. How they are
// connected stands in cli/agents/table.h.
#pragma once

#include <optional>
#include <string_view>

#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane {

struct AgentTraits {
  AgentKind agent;

  // --- What its hooks may answer ---

  // The first event whose answer its model reads; nothing where it reads none. There it hears what
  // others have left for it.
  std::optional<HookEvent> listens_from = HookEvent::session_start;
  bool listens_at_prompts = false;  // to each
  bool prints_answers = false;  // of hooks: only on a screen they disturb nobody
  // What it is told does not become part of the conversation: whoever goes on with that later knows nothing of it.
  bool forgets_answers = false;
  enum class Reply {
    specific,  // {"hookSpecificOutput": {"hookEventName": ..., "additionalContext": ...}}
    plain,     // {`reply_member`: ...}
    steps,     // of Antigravity
  } reply = Reply::specific;
  std::string_view reply_member{};
  // Where it wants no answer at all when there is nothing to say: its model would read "{}".
  enum class Silence { nowhere, at_compactions, at_prompts, at_start_and_prompts, everywhere };
  Silence silence = Silence::nowhere;

  // --- Whose events these are ---

  std::string_view directory_variable{};  // names its directory where the payload does not
  bool names_sessions = true;             // else all events until the next session start are one
  // Members, one of which only the events of a subagent have.
  std::string_view subagent_marks = "subagentType agent_id";
  enum class Subagents {
    own_session,  // and the payload says it only here and there
    parents_session,
    named_parent,  // a session of their own, but each event names that of their parent
  } subagents = Subagents::own_session;

  // --- What they tell ---

  bool tells_compaction = false;  // as the reason of a session start
  bool tells_answer = false;      // when its turn ends
  bool names_calls = true;        // so that a tool's result can be told from another one's
  // Where a tool's output stands, and the code with which its command ended: paths as in
  // payload_value.h, of which the first that leads to something counts. The code is a number, or
  // stands in a text behind `before_exit_code`.
  std::string_view tool_output{};
  std::string_view exit_code{};
  std::string_view before_exit_code{};
};

const AgentTraits& traits_of(AgentKind agent);

}  // namespace orvane
