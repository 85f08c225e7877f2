#include "cli/hook/token_totals.h"

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>

#include "base/files.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/hook/cursor_file.h"
#include "cli/hook/token_calls.h"
#include "cli/hook/transcript.h"

namespace orvane::cli {
namespace {

using hooks::TokenTotal;
using json::text_of;

constexpr std::uint64_t most_read = 200 * 1024 * 1024;

// By the id of the call: it is told again and again while it grows.
using Calls = std::map<std::string, hooks::TokenCounts>;

// Takes what it reads off `left`. Returns the last model.
std::optional<std::string> read_calls(const std::filesystem::path& path, std::uint64_t& left,
                                      Calls& calls, std::optional<Micros> begun_at = {}) {
  std::optional<std::string> model;
  for (TranscriptPlace place; left > 0;) {
    auto transcript = Transcript::open(path, place);
    if (!transcript || (place.offset > 0 && transcript->has_begun_anew())) break;
    while (const auto line = transcript->next_line()) {
      if (line->find("\"usage\"") == line->npos) continue;  // most lines are file contents
      auto call = claude_call(json::parse_or_null(*line), begun_at);
      if (!call) continue;
      if (call->model) model = call->model;
      calls[call->call_id].raise_to(*call);
    }
    const std::uint64_t before = std::exchange(place, transcript->place()).offset;
    if (place.offset == before) break;
    left -= std::min(left, place.offset - before);
  }
  return model;
}

std::string_view first_text(const json::Value& value,
                            std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names)
    if (const std::string_view text = text_of(value, name); !text::is_blank(text)) return text;
  return {};
}

// Names begin with their time.
std::optional<std::filesystem::path> find_newest(const std::filesystem::path& directory, std::string_view part_of_name,
                                                 int& left) {
  std::vector<std::filesystem::path> directories;
  std::optional<std::filesystem::path> newest;
  for (const auto& entry : std::filesystem::directory_iterator(directory)) {
    if (left-- <= 0) return newest;
    const std::string name = entry.path().filename();
    if (name.find(part_of_name) != name.npos && name.ends_with(".jsonl")) newest = std::max(newest, std::optional(entry.path()));
    if (entry.is_directory() && !entry.is_symlink()) directories.push_back(entry.path());
  }
  if (newest) return newest;
  std::ranges::sort(directories, std::greater());
  for (const auto& inner : directories)
    if (auto found = find_newest(inner, part_of_name, left)) return found;
  return std::nullopt;
}

std::filesystem::path begin_path(const std::filesystem::path& data_dir,
                                 const std::filesystem::path& transcript) {
  return cursor_path(data_dir / "hook-state" / "transcripts-begun", transcript.native());
}

std::filesystem::path antigravity_path(const std::filesystem::path& data_dir,
                                       std::string_view session) {
  return cursor_path(data_dir / "antigravity-usage", text::trim(session));
}

}  // namespace

std::vector<std::filesystem::path> subagent_transcripts(
    const std::filesystem::path& claude_transcript, std::size_t most) {
  const std::filesystem::path directory =
      claude_transcript.parent_path() / claude_transcript.stem() / "subagents";
  std::vector<std::pair<std::filesystem::file_time_type, std::filesystem::path>> found;
  std::error_code missing;
  for (const auto& entry : std::filesystem::directory_iterator(directory, missing)) {
    const std::string name = entry.path().filename();
    if (name.starts_with("agent-") && name.ends_with(".jsonl") && entry.is_regular_file())
      found.emplace_back(entry.last_write_time(), entry.path());
  }
  std::ranges::sort(found, std::greater());
  std::vector<std::filesystem::path> newest;
  for (auto& [time, path] : found | std::views::take(most)) newest.push_back(std::move(path));
  return newest;
}

void note_claude_begin(const std::filesystem::path& data_dir, const std::filesystem::path& transcript) {
  write_cursor_file(begin_path(data_dir, transcript), json::Value(now_micros()));
}

std::optional<Micros> claude_begin(const std::filesystem::path& data_dir,
                                   const std::filesystem::path& transcript) {
  const json::Value begun_at = read_cursor_file(begin_path(data_dir, transcript));
  return begun_at.is_int64() ? std::optional(begun_at.get_int64()) : std::nullopt;
}

std::optional<TokenTotal> claude_total(const std::filesystem::path& transcript,
                                       const std::filesystem::path& data_dir) {
  Calls calls;
  std::uint64_t left = most_read;
  TokenTotal total;
  total.model = read_calls(transcript, left, calls, claude_begin(data_dir, transcript));
  for (const auto& path : subagent_transcripts(transcript, 256)) read_calls(path, left, calls);
  for (const auto& [id, call] : calls)
    for (const auto count : hooks::all_token_counts) total.*count += call.*count;
  return total.sum() == 0 ? std::nullopt : std::optional(std::move(total));
}

std::optional<TokenTotal> codex_total(const std::filesystem::path& transcript) {
  const std::string end = end_of_transcript(transcript);
  for (const std::string_view line : text::split(end, '\n') | std::views::reverse) {
    if (line.find("token_usage") == line.npos) continue;
    const json::Value parsed = json::parse_or_null(line);
    if (const json::Value* usage = codex_total_usage(parsed)) return codex_tokens(*usage);
  }
  return std::nullopt;
}

std::optional<std::filesystem::path> find_codex_transcript(const std::filesystem::path& codex_home,
                                                           std::string_view session) {
  if (!Uuid::parse(session)) return std::nullopt;
  int most_entries = 20'000;
  try {
    return find_newest(codex_home / "sessions", "-" + std::string(session), most_entries);
  } catch (const std::filesystem::filesystem_error&) {
    return std::nullopt;
  }
}

void keep_antigravity_total(const std::filesystem::path& data_dir, const json::Value& status) {
  const std::string_view session =
      first_text(status, {"session_id", "conversation_id", "conversationId"});
  const json::Value* window = json::find(status, "context_window");
  if (session.empty() || !window) return;

  const auto count = [&](std::initializer_list<std::string_view> names) {
    std::uint64_t most = 0;
    for (const std::string_view name : names) most = std::max(most, token_count(*window, name));
    return most;
  };
  TokenTotal told{{
      .input_tokens = count({"total_input_tokens"}),
      .output_tokens = count({"total_output_tokens"}),
      .cache_write_tokens =
          count({"total_cache_write_tokens", "cache_write_tokens", "cache_creation_input_tokens"}),
      .cache_read_tokens =
          count({"total_cache_read_tokens", "cache_read_tokens", "cached_input_tokens"})}};
  if (told.sum() == 0) return;
  const json::Value* model = json::find(status, "model");
  const std::string_view name = model && model->is_object()
                                    ? first_text(*model, {"id", "display_name"})
                                    : text_of(status, "model");
  if (!text::is_blank(name)) told.model = text::first_bytes(text::trim(name), 64);

  const std::filesystem::path path = antigravity_path(data_dir, session);
  const auto known = read_cursor<TokenTotal>(path);
  TokenTotal total = known;
  total.raise_to(told);
  if (told.model) total.model = told.model;
  if (total != known) write_cursor_file(path, record::to_json(total));
}

std::optional<TokenTotal> antigravity_total(const std::filesystem::path& data_dir,
                                            std::string_view session) {
  TokenTotal total = read_cursor<TokenTotal>(antigravity_path(data_dir, session));
  return total.sum() == 0 ? std::nullopt : std::optional(std::move(total));
}

}  // namespace orvane::cli
