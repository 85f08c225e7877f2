#include "cli/hook/unheard_prompts.h"

#include "base/digest.h"
#include "cli/hook/transcript.h"
#include "cli/transcripts/forms.h"
#include "core/agents/payload.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_prompts = 64;  // each becomes a file, on which the agent waits

FoundPrompts find(const json::Value& payload, AgentKind agent, const std::filesystem::path& data_dir,
                  const Sanitizer& sanitizer) {
  const std::string_view session = json::text_of(payload, "session_id");
  const std::filesystem::path path = json::text_of(payload, "transcript_path");
  if (session.empty() || path.empty() || is_subagent_payload(agent, payload)) return {};
  const auto cursor_file = cursor_path(data_dir / "hook-state" / "unheard-prompts", session);
  const auto known = read_cursor<TranscriptPlace>(cursor_file);
  auto transcript = Transcript::open(path, known);
  if (!transcript) return {};

  FoundPrompts found;
  transcripts::Teller teller(agent, [&](transcripts::Event&& event) {
    if (!event.is_unheard) return;
    json::Object told = {{"session_id", session},
                         {"prompt", clean_body(sanitizer, event.text)},
                         {"occurred_at", event.time}};
    if (const json::Value* directory = json::find(payload, "cwd")) told["cwd"] = *directory;
    found.prompts.push_back({"unheard_" + digest::sha256_hex_of({session, event.id}).substr(0, 56), std::move(told)});
  });
  const transcripts::Reader read = transcripts::read_claude_code();
  while (found.prompts.size() < most_prompts) {
    const auto line = transcript->next_line();
    if (!line) break;
    if (line->find(transcripts::before_correction) == line->npos) continue;  // most lines are file contents
    const json::Value record = json::parse_or_null(*line);
    if (!record.is_object()) continue;
    teller.begin(json::text_of(record, "uuid"), json::text_of(record, "timestamp"));
    read(record, teller);
  }
  if (const TranscriptPlace place = transcript->place(); place != known)
    found.cursors.add(cursor_file, record::to_json(place));
  return found;
}

}  // namespace

FoundPrompts find_unheard_prompts(const json::Value& payload, AgentKind agent, const std::filesystem::path& data_dir,
                                  const Sanitizer& sanitizer) {
  try {
    return find(payload, agent, data_dir, sanitizer);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
