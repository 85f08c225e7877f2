/*
 * Cuts the line with the server's request out of the answer and reads its `name=value` words. The
 * line is gone from the answer even when it lacks the id or the agent and nothing is returned.
 */
#include "cli/hook/interrupted_session.h"

#include "base/text.h"
#include "base/url.h"
#include "core/untrusted_history.h"

namespace orvane::cli {

std::optional<InterruptedSession> take_interrupted_session(std::string& answer) {
  // Only a prefix at the beginning of a line counts; one quoted within a line is passed over.
  std::size_t start = answer.find(backfill_prefix);
  while (start != answer.npos && start > 0 && answer[start - 1] != '\n')
    start = answer.find(backfill_prefix, start + 1);
  if (start == answer.npos) return std::nullopt;
  const std::size_t end = std::min(answer.find('\n', start), answer.size());
  const std::string line = answer.substr(start, end - start);
  // Takes the line break too. On a last line without one the count is one too many, which `erase`
  // cuts down.
  answer.erase(start, end + 1 - start);

  std::string id, agent, directory;
  for (const std::string_view word : text::split(line, ' ')) {
    const std::size_t equals = word.find('=');
    const std::string_view name = word.substr(0, equals);
    const std::string_view value = equals == word.npos ? "" : word.substr(equals + 1);
    if (name == "session_id") id = value;
    if (name == "agent_kind") agent = value;
    if (name == "cwd") directory = percent_decode(value);
  }
  if (id.empty() || agent.empty()) return std::nullopt;
  return InterruptedSession{std::move(id), parse_agent_kind(agent), std::move(directory)};
}

}  // namespace orvane::cli
