#include "cli/transcripts/forms.h"

#include "base/time.h"
#include "core/prompts.h"

namespace orvane::cli::transcripts {

std::span<const Form> forms() {
  using enum AgentKind;
  using Id = Form::Id;
  static constexpr Form rows[] = {
      {.agent = claude_code, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::file,
       .reader = read_claude_code, .record_id = "uuid", .copies_records = true},
      {.agent = codex, .folders = 3, .prefix = "rollout-", .suffix = ".jsonl", .id = Id::uuid, .reader = read_codex},
      {.agent = command_code, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::file},
      {.agent = copilot_cli, .folders = 1, .prefix = "events.jsonl", .suffix = "", .id = Id::folder,
       .reader = read_copilot, .record_id = "id"},
      {.agent = gemini_cli, .folders = 2, .prefix = "session-", .suffix = ".jsonl", .id = Id::member,
       .reader = read_gemini, .record_id = "id"},
      {.agent = grok, .folders = 2, .prefix = "summary.json", .suffix = "", .id = Id::folder,
       .records = "updates.jsonl", .reader = read_grok, .copies_records = true},
      {.agent = kimi_code, .folders = 2, .prefix = "state.json", .suffix = "", .id = Id::folder,
       .records = "agents/main/wire.jsonl", .reader = read_kimi, .copies_records = true},
      {.agent = omp, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::behind_underscore, .reader = read_pi,
       .copies_records = true},
      {.agent = pi, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::behind_underscore, .reader = read_pi,
       .copies_records = true},
  };
  return rows;
}

std::string message_text(const json::Value* content) {
  if (!content) return {};
  if (const json::String* text = content->if_string()) return std::string(*text);
  std::string all;
  if (const json::Array* parts = content->if_array())
    for (const json::Value& part : *parts)
      if (const auto text = message_part_text(part); text && !text->empty())
        all.append(all.empty() ? "" : "\n").append(*text);
  return all;
}

std::string time_of_millis(const json::Value* millis) {
  return millis && millis->is_int64() ? rfc3339(millis->get_int64() * 1000) : "";
}

}  // namespace orvane::cli::transcripts
