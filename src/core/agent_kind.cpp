/*
 * Translates between agent kinds and their texts, and turns an agent's own session id into a Uuid.
 * A name is read in two stages: first against the stored names from names_of, then against a wider
 * table of spoken ones, and what matches neither becomes `other`. The labels for display are a
 * separate table, indexed by the number of the kind, so it depends on the order of the enum.
 */
#include "core/agent_kind.h"

#include <algorithm>
#include <vector>

namespace orvane {
namespace {

// Names that only parse_agent_kind accepts; strict reading with record::parse refuses them.
struct OtherNames {
  AgentKind kind;
  std::vector<std::string_view> names;
};

}  // namespace

// The argument only selects the overload for this type. Its value is not read, so AgentKind{} will
// do.
const record::Names& names_of(AgentKind) {
  using enum AgentKind;
  // A third element holds aliases that strict reading takes as well: "bob" is read as ibm_bob,
  // which is still written as "ibm-bob".
  static const record::Names names("AgentKind", {
      {claude_code, "claude-code"},
      {codex, "codex"},
      {open_code, "open-code"},
      {cursor, "cursor"},
      {gemini_cli, "gemini-cli"},
      {claude_desktop, "claude-desktop"},
      {openclaw, "openclaw", {"open-claw"}},
      {antigravity_cli, "antigravity-cli"},
      {omp, "omp"},
      {pi, "pi"},
      {crush, "crush"},
      {grok, "grok"},
      {zero, "zero"},
      {devin, "devin"},
      {kimi_code, "kimi-code"},
      {kiro_cli, "kiro-cli"},
      {command_code, "command-code"},
      {hermes, "hermes"},
      {pool, "pool"},
      {zcode, "zcode"},
      {copilot_cli, "copilot-cli"},
      {grizzybot, "grizzybot"},
      {droid, "droid"},
      {muse, "muse"},
      {codebuddy, "codebuddy", {"code-buddy"}},
      {workbuddy, "workbuddy", {"work-buddy"}},
      {ibm_bob, "ibm-bob", {"bob"}},
      {dsh, "dsh"},
      {cline, "cline"},
      {qwen_code, "qwen-code", {"qwen"}},
      {qoder, "qoder"},
      {other, "other"},
  });
  return names;
}

std::string_view label_of(AgentKind kind) {
  static constexpr std::string_view labels[] = {  // in the order of the kinds
      "Claude Code", "Codex",        "OpenCode",     "Cursor",    "Gemini CLI", "Claude Desktop", "OpenClaw",
      "Antigravity CLI", "Oh My Pi", "Pi",           "Crush",     "Grok Build CLI", "Zero",       "Devin",
      "Kimi Code",   "Kiro CLI",     "Command Code", "Hermes",    "Pool",       "ZCode",          "Copilot CLI",
      "GrizzyBot",   "Droid",        "Muse",         "CodeBuddy", "WorkBuddy",  "IBM Bob",        "DSH",
      "Cline",       "Qwen Code",    "Qoder",        "Other"};
  // There is no check of the range. A kind added to the enum needs its label at the same position,
  // or the labels behind it shift and the last kind reads past the end.
  return labels[static_cast<int>(kind)];
}

AgentKind parse_agent_kind(std::string_view name) {
  using enum AgentKind;
  static const std::vector<OtherNames> others = {
      {claude_code, {"claude", "claude_code"}},
      {open_code, {"opencode", "opencode2", "open-code2", "opencode-v2"}},
      {gemini_cli, {"gemini"}},
      {claude_desktop, {"claude_desktop"}},
      {antigravity_cli, {"agy", "antigravity"}},
      {omp, {"oh-my-pi"}},
      {kimi_code, {"kimi"}},
      {kiro_cli, {"kiro"}},
      {command_code, {"cmd", "cmdc", "commandcode"}},
      {hermes, {"hermes-agent"}},
      {pool, {"poolside"}},
      {zcode, {"zai"}},
      {copilot_cli, {"copilot_cli"}},
      {grizzybot, {"grizzy-bot"}},
      {droid, {"factory-droid", "factory_droid"}},
      {muse, {"musecode", "muse-code"}},
      {dsh, {"deepseek-harness", "deepseek_harness"}},
      {cline, {"cline-cli"}},
      {qwen_code, {"qwencode"}},
  };
  // Stored names come first, so no entry in `others` can redirect one of them.
  if (const auto kind = record::find<AgentKind>(name)) return *kind;
  const auto found = std::ranges::find_if(
      others, [&](const OtherNames& entry) { return std::ranges::count(entry.names, name) > 0; });
  return found == others.end() ? other : found->kind;
}

Uuid session_uuid_from_native(std::string_view native_id) {
  // Any text that is no UUID gets one derived from its characters, so equal ids give equal results
  // without anything being stored.
  return Uuid::parse(native_id).value_or(Uuid::from_name(native_id));
}

}  // namespace orvane
