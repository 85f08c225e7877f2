/*
 * Turns one JSON object of a transcript into a user's input, a finished answer or nothing.
 * antigravity_step_in decides by type, source and status and gets the words from text_of_content;
 * for user input, request_in then strips the notes around them. A user step without words is still
 * returned, whereas an answer without words is dropped.
 */
#include "core/agents/antigravity_step.h"

#include <algorithm>

#include "base/record.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane {
namespace {

using json::find;
using json::text_of;

// "USER_INPUT" and "CORTEX_STEP_USER_INPUT"
bool names(std::string_view value, std::string_view name) {
  // `name` must be in upper case, as only the value is converted. The underscore matters:
  // "STEP_USER_INPUT" matches "USER_INPUT", "STEPUSER_INPUT" does not.
  const std::string upper = text::ascii_upper(text::trim(value));
  return upper == name || upper.ends_with("_" + std::string(name));
}

// A text or its parts. Thoughts and images are parts too, and left out.
std::string text_of_content(const json::Value& step) {
  std::string result;
  const auto add = [&](const json::Value& part) {
    const std::string_view type = text_of(part, "type");
    // Parts without a type count as text, and so do bare strings: ["a", {"text":"b"}] gives "a"
    // and "b" on two lines.
    const bool is_text =
        type.empty() || type == "text" || type == "input_text" || type == "output_text";
    const std::string_view text =
        part.is_string() ? std::string_view(part.get_string()) : text_of(part, "text");
    if (text.empty() || !is_text) return;
    if (!result.empty()) result += '\n';
    result += text;
  };
  const json::Value* content = find(step, "content");
  if (!content) return result;
  // Content that is no array is treated as a single part.
  if (const json::Array* parts = content->if_array())
    std::ranges::for_each(*parts, add);
  else
    add(*content);
  return result;
}

// The agent puts notes around what the user wrote.
std::string_view request_in(std::string_view text) {
  constexpr std::string_view begin = "<USER_REQUEST>";
  if (const std::size_t at = text.find(begin); at != text.npos) {
    text.remove_prefix(at + begin.size());
    // Without a closing tag, find gives npos and substr keeps all the rest. Without an opening tag
    // the whole text is taken.
    text = text.substr(0, text.find("</USER_REQUEST>"));
  }
  return text::trim(text);
}

}  // namespace

std::optional<std::uint64_t> antigravity_step_index(const json::Value& value,
                                                    std::string_view name) {
  const json::Value* index = find(value, name);
  if (!index) return std::nullopt;
  // A number that does not fit, such as -1, throws; here that only means that the step has no
  // index.
  try {
    return record::from_json<std::uint64_t>(*index, record::Source::texts);
  } catch (const record::Error&) {
    return std::nullopt;
  }
}

std::optional<AntigravityStep> antigravity_step_in(const json::Value& step) {
  const std::string_view type = text_of(step, "type");
  AntigravityStep result{.kind = AntigravityStep::Kind::user_input,
                         .index = antigravity_step_index(step, "step_index")};
  if (names(type, "USER_INPUT")) {
    const json::Value* source = find(step, "source");
    // A missing source passes for the user's. With any other source the text stays empty, but the
    // step is still returned because it ends the agent's turn.
    if (!source || names(text_of(step, "source"), "USER_EXPLICIT"))
      result.text = request_in(text_of_content(step));
    const std::string_view created_at = text::trim(text_of(step, "created_at"));
    // Kept as written apart from blanks around it; a time that cannot be parsed leaves the field
    // empty.
    if (parse_rfc3339(created_at)) result.created_at = created_at;
    return result;
  }
  const json::Value* status = find(step, "status");
  // A step without a status counts as done.
  const bool is_done =
      !status || text::equal_ignoring_ascii_case(text::trim(text_of(step, "status")), "done");
  // Unlike the user's steps, these must match in case and without a prefix; only blanks around the
  // words are forgiven.
  if (text::trim(type) != "PLANNER_RESPONSE" || text::trim(text_of(step, "source")) != "MODEL" ||
      !is_done)
    return std::nullopt;
  result.kind = AntigravityStep::Kind::answer;
  result.text = text_of_content(step);
  return text::is_blank(result.text) ? std::nullopt : std::optional(std::move(result));
}

}  // namespace orvane
