#include "cli/hook/antigravity.h"

#include <algorithm>
#include <ranges>

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/hook/transcript.h"
#include "core/agents/antigravity_step.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_prompts = 64;  // each becomes a file, on which the agent waits

struct AntigravityCursor {
  TranscriptPlace place{};
  std::optional<std::uint64_t> last_prompt{};  // their numbers in the conversation
  std::optional<std::uint64_t> last_answer{};

  bool operator==(const AntigravityCursor&) const = default;
  static const record::Table& table() {
    using C = AntigravityCursor;
    static const auto table = record::Table::of<C>("AntigravityCursor", {
        record::required<&C::place>("place"),
        record::optional<&C::last_prompt>("last_prompt"),
        record::optional<&C::last_answer>("last_answer"),
    });
    return table;
  }
};

// Steps without a number are always new.
bool is_new(const AntigravityStep& step, std::optional<std::uint64_t>& last) {
  if (!step.index) return true;
  if (last && *step.index <= *last) return false;
  last = step.index;
  return true;
}

std::string bounded(std::string text, const Sanitizer& sanitizer) {
  constexpr std::size_t longest = 64 * 1024;
  return text.size() <= longest ? text : clean_body(sanitizer, text);
}

FoundPrompt prompt_event(const json::Value& payload, const AntigravityStep& step,
                               std::uint64_t offset, const Sanitizer& sanitizer) {
  json::Object event;
  for (const char* name : {"conversationId", "workspacePaths", "cwd", "modelName"})
    if (const json::Value* value = json::find(payload, name)) event[name] = *value;
  event["prompt"] = bounded(step.text, sanitizer);
  if (!step.created_at.empty()) event["occurred_at"] = step.created_at;

  const std::string position =
      step.index ? fmt::format("step:{}", *step.index) : fmt::format("offset:{}", offset);
  const std::string digest = digest::sha256_hex_of(
      {"antigravity-transcript-prompt", antigravity_conversation(payload), position,
       step.created_at, digest::sha256_hex(step.text)});
  return {"agy_" + digest.substr(0, 60), std::move(event)};
}

// Since the user has said something.
std::optional<AntigravityStep> last_answer(const std::filesystem::path& transcript) {
  const std::string end = end_of_transcript(transcript);
  for (const std::string_view line : text::split(end, '\n') | std::views::reverse) {
    auto step = read_antigravity_step(line);
    if (!step) continue;
    return step->kind == AntigravityStep::Kind::answer ? std::move(step) : std::nullopt;
  }
  return std::nullopt;
}

FoundPrompts read(json::Value& payload, HookEvent event, const AntigravityFiles& files,
                     const std::filesystem::path& data_dir, const Sanitizer& sanitizer) {
  if (event == HookEvent::post_tool_use) add_antigravity_output(payload, files);
  // The first has the whole texts, but it is not always there, or comes later.
  std::vector<std::filesystem::path> transcripts;
  for (const char* name : {"transcript_full.jsonl", "transcript.jsonl"})
    if (auto path = files.find(payload, std::filesystem::path(".system_generated/logs") / name))
      transcripts.push_back(std::move(*path));
  if (transcripts.empty()) return {};

  const std::filesystem::path cursor_file = cursor_path(
      data_dir / "hook-state" / "antigravity-transcripts", antigravity_conversation(payload));
  const auto known = read_cursor<AntigravityCursor>(cursor_file);
  auto transcript = Transcript::open(transcripts.front(), known.place);
  if (!transcript) return {};
  AntigravityCursor cursor = transcript->has_begun_anew() ? AntigravityCursor() : known;

  FoundPrompts news;
  while (news.prompts.size() < most_prompts) {
    const auto line = transcript->next_line();
    if (!line) break;
    const auto step = read_antigravity_step(*line);
    if (step && step->kind == AntigravityStep::Kind::user_input && !step->text.empty() &&
        is_new(*step, cursor.last_prompt))
      news.prompts.push_back(prompt_event(payload, *step, transcript->offset(), sanitizer));
  }
  cursor.place = transcript->place();

  if (event == HookEvent::stop) {
    std::optional<AntigravityStep> answer;
    for (const auto& path : transcripts)
      if (!answer) answer = last_answer(path);
    if (answer && is_new(*answer, cursor.last_answer))
      payload.get_object()["last_assistant_message"] = bounded(answer->text, sanitizer);
  }
  if (cursor != known) news.cursors.add(cursor_file, record::to_json(cursor));
  return news;
}

}  // namespace

FoundPrompts read_antigravity(json::Value& payload, HookEvent event,
                                 const AntigravityFiles& files,
                                 const std::filesystem::path& data_dir,
                                 const Sanitizer& sanitizer) {
  try {
    return read(payload, event, files, data_dir, sanitizer);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
