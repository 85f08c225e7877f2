#include "cli/harness/claude_background.h"

#include "base/child_process.h"
#include "base/files.h"
#include "base/json.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

std::string end_of(const transcripts::LocalSession& session) {
  constexpr std::size_t most = 256 * 1024;
  const auto file = files::SharedFile::open(session.file);
  if (!file) return "";
  const std::uint64_t size = file->size();
  return file->read(size > most ? size - most : 0, most);
}

}  // namespace

std::optional<PlainWord> continued_in_background(const transcripts::LocalSession& session) {
  const std::string end = end_of(session);
  const std::size_t at = end.rfind(R"("type":"continued-in")");
  if (at == end.npos || end.find(R"("type":"user")", at) != end.npos) return std::nullopt;
  const std::size_t begin = end.rfind('\n', at) + 1;
  const json::Value record = json::parse_or_null(std::string_view(end).substr(begin, end.find('\n', at) - begin));
  return PlainWord::of(json::text_of(record, "continuedInSessionId"));
}

bool has_left_terminal(const transcripts::LocalSession& session) {
  return end_of(session).find(R"("sessionKind":"bg")") != std::string::npos;
}

std::optional<PlainWord> find_in_background(const PlainWord& session, const std::string& directory, const std::string& program) {
  try {
    const Finished agents = run_program({program, "agents", "--json", "--cwd", directory},
                                        {.drops_errors = true, .time = 10s, .most_output = 1 << 20});
    const json::Value running = json::parse_or_null(agents.output);
    if (!running.is_array()) return std::nullopt;
    for (const json::Value& each : running.get_array())
      if (json::text_of(each, "sessionId") == session.text() && json::text_of(each, "kind") == "background")
        return PlainWord::of(json::text_of(each, "id"));
  } catch (const std::exception&) {  // then it says itself what is wrong
  }
  return std::nullopt;
}

}  // namespace orvane::cli
