// Antigravity: a database for each conversation, ~/.gemini/antigravity-cli/conversations/<session>.db, and a log that
// people can read, ../brain/<session>/.system_generated/logs/transcript.jsonl. What was typed in any of them: ../history.jsonl
#include <algorithm>

#include "base/others_database.h"
#include "base/url.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/local_sessions.h"
#include "core/agents/antigravity_step.h"

namespace orvane::cli::transcripts {
namespace {

// Tools stand there without what they were given. Hooks tell of them.
void read(const json::Value& record, Teller& teller) {
  if (const std::string_view typed = json::text_of(record, "display"); !typed.empty()) {
    if (json::text_of(record, "conversationId") != teller.session() || json::find(record, "type")) return;
    teller.happened_at(time_of_millis(json::find(record, "timestamp")));
    return teller.prompt(typed);
  }
  const auto step = antigravity_step_in(record);
  if (!step) return;
  teller.happened_at(std::string(json::text_of(record, "created_at")));
  step->kind == AntigravityStep::Kind::answer ? teller.answer(step->text) : teller.prompt(step->text);
}

}  // namespace

Reader read_antigravity() { return read; }

// As a URL, somewhere in a message of Google's binary form.
std::string directory_of_antigravity(const std::filesystem::path& conversation) {
  db::Connection db = db::open_anothers(conversation);
  const auto data = db.one<db::Blob>("SELECT data FROM trajectory_metadata_blob WHERE id = 'main'");
  const std::string text = data ? std::string(data->begin(), data->end()) : "";
  constexpr std::string_view scheme = "file://";
  const std::size_t begin = text.find(scheme);
  if (begin == text.npos) return {};
  const auto path = text.begin() + static_cast<std::ptrdiff_t>(begin + scheme.size());
  return percent_decode(std::string(path, std::find_if(path, text.end(), [](char c) { return c <= '"' || c == 127; })));
}

}  // namespace orvane::cli::transcripts
