/*
 * Reads a session's transcript from where the last event stopped and makes an event of each prompt
 * that it finds there. The guarded entry at the end calls `find`, which loads the session's
 * cursor, passes each new line through `prompt_in`, and hands back the prompts together with the
 * moved cursor. Once the cursor says that there is another source, later events of that session
 * return before the transcript is opened.
 */
#include "cli/hook/droid.h"

#include "base/digest.h"
#include "base/text.h"
#include "cli/hook/transcript.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_prompts = 64;  // each becomes a file, on which the agent waits

struct DroidCursor {
  TranscriptPlace place{};
  bool has_other_source = false;  // events tell the prompts, or they are those of a subagent

  bool operator==(const DroidCursor&) const = default;
  static const record::Table& table() {
    static const auto table = record::Table::of<DroidCursor>(
        "DroidCursor", {
                           record::required<&DroidCursor::place>("place"),
                           record::required<&DroidCursor::has_other_source>("has_other_source"),
                       });
    return table;
  }
};

// Droid's own notes and results of tools have the user's role too, but no mode.
std::string prompt_in(const json::Value& line) {
  const json::Value* message = json::find(line, "message");
  if (!message || json::text_of(*message, "role") != "user" ||
      !json::find(*message, "interactionMode"))
    return {};
  const json::Value* content = json::find(*message, "content");
  const json::Array* parts = content ? content->if_array() : nullptr;
  std::string prompt;
  // Parts are joined by a blank line; empty ones and those that begin with a system reminder are
  // left out. Content that is no list gives an empty prompt, which the caller skips.
  if (parts)
    for (const json::Value& part : *parts)
      if (const std::string_view text = text::trim(json::text_of(part, "text"));
          !text.empty() && !text.starts_with("<system-reminder>"))
        prompt.append(prompt.empty() ? "" : "\n\n").append(text);
  return prompt;
}

FoundPrompts find(const json::Value& payload, HookEvent event,
                  const std::filesystem::path& data_dir, const Sanitizer& sanitizer) {
  const std::string_view session = json::text_of(payload, "session_id");
  const std::filesystem::path path = json::text_of(payload, "transcript_path");
  // The file must be named after the session: for `abc` only an `abc.jsonl` is read, in whichever
  // directory it lies.
  if (session.empty() || path.filename() != std::string(session) + ".jsonl") return {};

  const auto cursor_file = cursor_path(data_dir / "hook-state" / "droid-prompts", session);
  const auto known = read_cursor<DroidCursor>(cursor_file);
  if (known.has_other_source) return {};
  DroidCursor cursor = known;
  FoundPrompts found;
  if (event == HookEvent::user_prompt) {
    cursor.has_other_source = true;
  } else if (auto transcript = Transcript::open(path, known.place)) {
    // What is over the limit waits: the place is taken after the loop, so the next event goes on
    // behind the 64th prompt.
    while (found.prompts.size() < most_prompts && !cursor.has_other_source) {
      const auto text = transcript->next_line();
      if (!text) break;
      const json::Value line = json::parse_or_null(*text);
      cursor.has_other_source = json::find(line, "callingSessionId") != nullptr;
      const std::string prompt = prompt_in(line);
      if (prompt.empty()) continue;
      json::Object told = {{"session_id", session},
                           {"prompt", clean_body(sanitizer, prompt)},
                           {"occurred_at", json::text_of(line, "timestamp")}};
      if (const json::Value* directory = json::find(payload, "cwd")) told["cwd"] = *directory;
      // The same line gives the same key at each reading. Six characters of prefix and 58 of the
      // digest make 64, as many as a whole SHA-256 has in hex.
      const std::string digest =
          digest::sha256_hex_of({"droid-prompt", session, json::text_of(line, "id")});
      found.prompts.push_back({"droid_" + digest.substr(0, 58), std::move(told)});
    }
    cursor.place = transcript->place();
  }
  if (cursor != known) found.cursors.add(cursor_file, record::to_json(cursor));
  return found;
}

}  // namespace

FoundPrompts find_droid_prompts(const json::Value& payload, HookEvent event,
                                const std::filesystem::path& data_dir, const Sanitizer& sanitizer) {
  // A failure gives up the moved cursor along with the prompts, so the next event reads from the
  // old place again.
  try {
    return find(payload, event, data_dir, sanitizer);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
