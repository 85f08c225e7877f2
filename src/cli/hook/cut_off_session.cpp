/*
 * Takes the request to end a dead session out of a text and builds the payload that reports this
 * end. take_cut_off_session turns one line into a CutOffSession and cuts it from the text; end_of
 * then has total_of look up the tokens in the files of the session's agent. A session whose total
 * can't be found or read still gets a payload, just without the token member.
 */
#include "cli/hook/cut_off_session.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "base/url.h"
#include "base/uuid.h"
#include "cli/hook/agent_event.h"
#include "cli/hook/token_totals.h"
#include "core/agents/agent.h"
#include "core/untrusted_history.h"

namespace orvane::cli {
namespace {

// Claude Code names the directory of a project's transcripts after the project's own.
std::string claude_project_name(std::string directory) {
  // "/srv/my api" becomes "-srv-my-api". The unsigned char matters: std::isalnum is undefined for
  // negative values.
  std::ranges::replace_if(directory, [](unsigned char c) { return !std::isalnum(c); }, '-');
  return directory;
}

std::optional<hooks::TokenTotal> total_of(const CutOffSession& session, const std::filesystem::path& data_dir,
                                          const ProcessEnv& env) {
  if (session.agent == AgentKind::antigravity_cli) return antigravity_total(data_dir, session.id);
  if (!Uuid::parse(session.id)) return std::nullopt;  // it becomes the name of a file
  if (session.agent == AgentKind::codex) {
    const auto transcript = find_codex_transcript(codex_home.path(env), session.id);
    return transcript ? codex_total(*transcript) : std::nullopt;
  }
  if (session.agent != AgentKind::claude_code || session.directory.empty()) return std::nullopt;
  const std::filesystem::path folder = claude_code_home.path(env) / "projects" / claude_project_name(session.directory);
  return claude_total(folder / (session.id + ".jsonl"), data_dir);
}

}  // namespace

std::optional<CutOffSession> take_cut_off_session(std::string& text) {
  // Only the first occurrence counts, and only where it starts a line.
  const std::size_t begin = text.find(backfill_prefix);
  if (begin == text.npos || (begin > 0 && text[begin - 1] != '\n')) return std::nullopt;
  const std::size_t end = std::min(text.find('\n', begin), text.size());
  std::string_view line = text::trim(std::string_view(text).substr(begin, end - begin));
  if (!line.ends_with("-->")) return std::nullopt;
  line = line.substr(backfill_prefix.size(), line.size() - backfill_prefix.size() - 3);

  CutOffSession session;
  bool names_agent = false;
  for (const std::string_view word : text::split(line, ' ')) {
    const std::string_view name = word.substr(0, word.find('='));
    // A word without "=" gets an empty value: min keeps substr from starting behind its end, which
    // would throw.
    const std::string_view value = word.substr(std::min(name.size() + 1, word.size()));
    if (name == "session_id") session.id = value;
    if (name == "cwd") session.directory = percent_decode(value);
    if (name == "last_at") session.last_at = value;
    if (name != "agent_kind") continue;
    session.agent = parse_agent_kind(value);
    names_agent = true;
  }
  if (session.id.empty() || !names_agent) return std::nullopt;
  // The text is untouched until here, so one that is turned down stays whole. The + 1 takes the
  // line break along; on a last line without one, erase stops at the end.
  text.erase(begin, end + 1 - begin);
  return session;
}

json::Value end_of(const CutOffSession& session, const std::filesystem::path& data_dir, const ProcessEnv& env) {
  json::Object payload;
  if (!session.last_at.empty()) payload["occurred_at"] = session.last_at;
  try {
    if (const auto total = total_of(session, data_dir, env))
      payload[hooks::token_total_member] = record::to_json(*total);
  } catch (const std::exception&) {  // somebody removes what is being read
  }
  return payload;
}

}  // namespace orvane::cli
