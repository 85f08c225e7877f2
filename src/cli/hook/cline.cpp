#include "cli/hook/cline.h"

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "base/time.h"
#include "core/agents/payload.h"
#include "core/agents/payload_value.h"
#include "core/clean_text.h"
#include "core/token.h"

namespace orvane::cli {
namespace {

constexpr std::uint64_t longest_file = 32 * 1024 * 1024;

struct ClineCursor {
  std::int64_t last_prompt = 0;  // when it was written, in milliseconds
  std::string told{};            // a digest of the one that an event has told

  static const record::Table& table() {
    static const auto table = record::Table::of<ClineCursor>(
        "ClineCursor", {
                           record::required<&ClineCursor::last_prompt>("last_prompt"),
                           record::defaulted<&ClineCursor::told>("told"),
                       });
    return table;
  }
};

// "<user_input mode="act">What do apples cost?</user_input>"
std::string_view words_in(std::string_view text) {
  const std::size_t begin = text.find('>');
  const std::size_t end = text.rfind("</user_input>");
  if (!text.starts_with("<user_input") || begin == text.npos || end == text.npos || end < begin)
    return {};
  return text::trim(text.substr(begin + 1, end - begin - 1));
}

std::string prompt_in(const json::Value& message) {
  if (json::text_of(message, "role") != "user") return {};
  const json::Value texts = value_at(message, "content.text");
  if (const json::Array* parts = texts.if_array())
    for (const json::Value& part : *parts)
      if (const json::String* text = part.if_string())
        if (const std::string_view words = words_in(*text); !words.empty())
          return std::string(words);
  return {};
}

// At the beginning of a turn and at its end: the file holds the whole session.
bool may_have_news(const json::Value& payload, HookEvent event) {
  const json::Value* iteration = json::find(payload, "iteration");
  return event == HookEvent::stop ||
         (event == HookEvent::pre_tool_use && (!iteration || *iteration == json::Value(1)));
}

FoundPrompts find(const json::Value& payload, HookEvent event,
                  const std::filesystem::path& data_dir, const ProcessEnv& env,
                  const Sanitizer& sanitizer) {
  const json::Value id = value_at(payload, "sessionContext.rootSessionId");
  const std::string session = id.is_string() ? std::string(id.get_string()) : "";
  if (!is_token(session, 128, "-_") || is_subagent_payload(AgentKind::cline, payload)) return {};

  const auto cursor_file = cursor_path(data_dir / "hook-state" / "cline-prompts", session);
  auto cursor = read_cursor<ClineCursor>(cursor_file);
  FoundPrompts found;
  if (event == HookEvent::user_prompt) {
    const json::Value told = value_at(payload, "userPromptSubmit.prompt");
    if (told.is_string()) cursor.told = digest::sha256_hex(text::trim(told.get_string()));
    found.cursors.add(cursor_file, record::to_json(cursor));
    return found;
  }
  if (!may_have_news(payload, event)) return {};

  const auto data = env.path("CLINE_DATA_DIR").value_or(env.home().value_or("") / ".cline/data");
  const auto file =
      files::SharedFile::open(data / "sessions" / session / (session + ".messages.json"));
  if (!file || file->size() > longest_file) return {};
  const json::Value messages =
      value_at(json::parse_or_null(file->read(0, longest_file)), "messages");
  if (!messages.is_array()) return {};
  for (const json::Value& message : messages.get_array()) {
    const json::Value* written = json::find(message, "ts");
    const std::int64_t at = written && written->is_int64() ? written->get_int64() : 0;
    const std::string prompt = at > cursor.last_prompt ? prompt_in(message) : "";
    if (prompt.empty()) continue;
    cursor.last_prompt = at;
    if (digest::sha256_hex(prompt) == std::exchange(cursor.told, "")) continue;
    json::Object told = {{"prompt", clean_body(sanitizer, prompt)},
                         {"occurred_at", rfc3339(at * 1000)}};
    for (const char* name : {"taskId", "workspaceRoots", "cwd"})
      if (const json::Value* value = json::find(payload, name)) told[name] = *value;
    const std::string digest =
        digest::sha256_hex_of({"cline-prompt", session, json::text_of(message, "id")});
    found.prompts.push_back({"cline_" + digest.substr(0, 58), std::move(told)});
  }
  if (!found.prompts.empty()) found.cursors.add(cursor_file, record::to_json(cursor));
  return found;
}

}  // namespace

FoundPrompts find_cline_prompts(const json::Value& payload, HookEvent event,
                                const std::filesystem::path& data_dir, const ProcessEnv& env,
                                const Sanitizer& sanitizer) {
  try {
    return find(payload, event, data_dir, env, sanitizer);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
