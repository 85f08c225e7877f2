#include "cli/hook/token_usage.h"

#include "cli/hook/agent_event.h"
#include "cli/hook/token_calls.h"
#include "cli/hook/token_totals.h"
#include "cli/hook/transcript.h"
#include "core/agents/agent.h"
#include "core/agents/payload.h"

namespace orvane::cli {
namespace {

using json::text_of;

struct TokenCursor {
  TranscriptPlace place{};
  TokenContext context{};

  static const record::Table& table() {
    using C = TokenCursor;
    static const auto table = record::Table::of<C>("TokenCursor", {
        record::required<&C::place>("place"),
        record::required<&C::context>("context"),
    });
    return table;
  }
};

std::optional<std::filesystem::path> transcript_of(const json::Value& payload,
                                                   const TokenSource& source) {
  const bool is_codex = source.agent == AgentKind::codex;
  if (!is_codex && source.agent != AgentKind::claude_code) return std::nullopt;
  std::string_view path = text_of(payload, "transcript_path");
  if (path.empty() && is_codex) path = text_of(payload, "rollout_path");
  if (!path.empty()) return path;
  if (!is_codex) return std::nullopt;
  return find_codex_transcript(codex_home.path(source.env), source.session);
}

// Reads on in one transcript after the other, until an event has as many calls as it can take.
class NewCalls {
 public:
  explicit NewCalls(const TokenSource& source) : source_(source) {}

  void read(const std::filesystem::path& path) {
    const std::filesystem::path cursor_file =
        cursor_path(source_.data_dir / "hook-state" / "token-usage",
                    json::write(json::Array{path.native(), source_.server, source_.session}));
    auto cursor = read_cursor<TokenCursor>(cursor_file);
    auto transcript = Transcript::open(path, cursor.place);
    if (!transcript) return;
    if (transcript->has_begun_anew()) cursor = {};
    TokenCalls calls(source_.agent, std::move(cursor.context), claude_begin(source_.data_dir, path));
    while (calls_.size() + calls.found().size() < hooks::most_token_calls) {
      const auto line = transcript->next_line();
      if (!line) break;
      calls.read_line(*line);
    }
    for (const hooks::TokenCall& call : calls.found()) calls_.push_back(record::to_json(call));
    const TokenCursor next{transcript->place(), calls.context()};
    if (next.place.offset != cursor.place.offset)
      cursors_.add(cursor_file, record::to_json(next));
  }

  json::Array& calls() { return calls_; }
  PendingCursors& cursors() { return cursors_; }

 private:
  const TokenSource& source_;
  json::Array calls_;
  PendingCursors cursors_;
};

std::optional<hooks::TokenTotal> total_of(const std::filesystem::path& transcript,
                                          const TokenSource& source) {
  return source.agent == AgentKind::codex ? codex_total(transcript)
                                          : claude_total(transcript, source.data_dir);
}

PendingCursors add_usage(json::Object& payload, const TokenSource& source) {
  const bool is_end = source.event == HookEvent::session_end;
  std::optional<hooks::TokenTotal> total;
  NewCalls news(source);
  if (source.agent == AgentKind::antigravity_cli) {
    if (is_end || source.event == HookEvent::stop)
      total = antigravity_total(source.data_dir, source.session);
  } else if (const auto transcript = transcript_of(payload, source)) {
    if (source.event == HookEvent::session_start && source.agent == AgentKind::claude_code &&
        !std::filesystem::exists(*transcript))
      note_claude_begin(source.data_dir, *transcript);
    news.read(*transcript);
    // A subagent works while the one that started it waits.
    const bool has_subagents = source.agent == AgentKind::claude_code && !news.calls().empty() &&
                               !is_subagent_payload(source.agent, payload);
    if (has_subagents)
      for (const auto& path : subagent_transcripts(*transcript, 64)) news.read(path);
    // Makes up for calls that were missed.
    if (is_end) total = total_of(*transcript, source);
  }
  if (total) payload.insert_or_assign(hooks::token_total_member, record::to_json(*total));
  if (!news.calls().empty())
    payload.insert_or_assign(hooks::token_calls_member, std::move(news.calls()));
  return std::move(news.cursors());
}

}  // namespace

PendingCursors add_token_usage(json::Value& payload, const TokenSource& source) {
  json::Object* members = payload.if_object();
  if (!members) return {};
  try {
    return add_usage(*members, source);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
