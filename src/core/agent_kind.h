// The coding agents that orvane knows.
#pragma once

#include <string_view>

#include "base/record.h"
#include "base/uuid.h"

namespace orvane {

// The order is fixed: lists of accepted names follow it.
enum class AgentKind {
  claude_code,
  codex,
  open_code,
  cursor,
  gemini_cli,
  claude_desktop,
  openclaw,
  antigravity_cli,
  omp,
  pi,
  crush,
  grok,
  zero,
  devin,
  kimi_code,
  kiro_cli,
  command_code,
  hermes,
  pool,
  zcode,
  copilot_cli,
  grizzybot,
  droid,
  muse,
  codebuddy,
  workbuddy,
  ibm_bob,
  dsh,
  cline,
  qwen_code,
  qoder,
  other,
};

// The names that the database and JSON hold.
const record::Names& names_of(AgentKind);

// Takes every name that people and agents use ("claude", "opencode-v2"), exactly as written; any other
// text is `other`.
AgentKind parse_agent_kind(std::string_view name);

// As people know it: "Claude Code".
std::string_view label_of(AgentKind kind);

// The system's id for an agent's own session id: the same for every event of a session. An id that is a
// UUID stays itself.
Uuid session_uuid_from_native(std::string_view native_id);

}  // namespace orvane
