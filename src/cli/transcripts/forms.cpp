#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {

std::span<const Form> forms() {
  using enum AgentKind;
  using Id = Form::Id;
  static constexpr Form rows[] = {
      {.agent = claude_code, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::file,
       .reader = read_claude_code, .record_id = "uuid", .copies_records = true},
      {.agent = codex, .folders = 3, .prefix = "rollout-", .suffix = ".jsonl", .id = Id::uuid},
      {.agent = command_code, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::file},
      {.agent = copilot_cli, .folders = 1, .prefix = "events.jsonl", .suffix = "", .id = Id::folder},
      {.agent = gemini_cli, .folders = 2, .prefix = "session-", .suffix = ".jsonl", .id = Id::member},
      {.agent = grok, .folders = 2, .prefix = "summary.json", .suffix = "", .id = Id::folder},
      {.agent = kimi_code, .folders = 2, .prefix = "state.json", .suffix = "", .id = Id::folder},
      {.agent = omp, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::behind_underscore},
      {.agent = pi, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::behind_underscore},
  };
  return rows;
}

}  // namespace orvane::cli::transcripts
