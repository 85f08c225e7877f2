/*
 * Finds and flattens text in JSON whose shape varies. readable() and its two helpers call each
 * other down through nested objects and lists until they reach text, and first_text() tries names
 * and places in order until that gives something.
 */
#include "hooks/payload_text.h"

#include "base/text.h"
#include "core/prompts.h"

namespace orvane::hooks {
namespace {

// "text" goes before "content", and an empty one lets the next have its turn. An object with
// neither is written out as JSON, but {} gives nothing.
std::string readable_object(const json::Value& value) {
  for (const char* name : {"text", "content"}) {
    const json::Value* member = json::find(value, name);
    if (std::string text = member ? readable(*member) : ""; !text.empty()) return text;
  }
  return value.get_object().empty() ? "" : json::write(value);
}

std::string readable_part(const json::Value& part) {
  if (!part.is_object()) return readable(part);
  if (const auto text = message_part_text(part)) return std::string(*text);
  // A part that has a type but no text is left out, so its raw data does not end up in the text as
  // JSON.
  return json::find(part, "type") ? "" : readable_object(part);  // a picture, or sound
}

}  // namespace

std::string readable(const json::Value& value) {
  if (value.is_null()) return {};
  if (const json::String* text = value.if_string()) return std::string(*text);
  if (value.is_object()) return readable_object(value);
  const json::Array* parts = value.if_array();
  if (!parts) return json::write(value);
  std::string text;
  for (const json::Value& part : *parts) {
    const std::string piece = readable_part(part);
    // Parts without text leave no blank line behind: "a", a picture and "b" give two lines.
    if (!text.empty() && !piece.empty()) text += '\n';
    text += piece;
  }
  return text;
}

// The order of names outranks that of places: the first name is tried in the payload and all its
// wrappers before the second is tried at all.
std::string first_text(const json::Value& payload, std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) {
    for (const json::Value* place :
         {&payload, json::find(payload, "payload"), json::find(payload, "event"),
          json::find(payload, "extra"), json::find(payload, "userPromptSubmit")}) {
      const json::Value* value = place ? json::find(*place, name) : nullptr;
      if (std::string text = value ? readable(*value) : ""; !text.empty()) return text;
    }
  }
  return {};
}

// Drops the carriage return of Windows line ends but keeps indentation: a blank line followed by "
// hi" gives "  hi".
std::string first_line(std::string_view text) {
  for (std::string_view line : text::split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (!text::is_blank(line)) return std::string(line);
  }
  return {};
}

}  // namespace orvane::hooks
