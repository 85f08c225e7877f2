/*
 * Writes the text format of observation titles and bodies and reads it back. Writers and readers
 * share the constants below, so changing one of these would leave text that is already stored
 * unreadable. The readers of bodies return views into the body they are given, which has to
 * outlive the result.
 */
#include "core/observation_text.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/hook_event.h"
#include "core/token.h"

namespace orvane::observation_text {
namespace {

constexpr std::string_view tool_prefix = "tool ";
constexpr std::string_view before_tool_text = "\n---\n";
constexpr std::string_view before_end_reason = "reason: ";

bool is_tool_name(std::string_view name) { return is_token(name, 64, "-_"); }

}  // namespace

std::string tool_title(const ToolTitle& title) {
  std::string text = fmt::format("{}{}", tool_prefix, record::name(title.family));
  if (is_tool_name(title.name)) text.append(": ").append(title.name);
  return text;
}

// For "tool file: Edit" the family is "file" and the name "Edit". Without a colon the whole rest
// is the family. A name that tool_title would have left out makes this no tool title at all.
std::optional<ToolTitle> read_tool_title(std::string_view title) {
  if (!title.starts_with(tool_prefix)) return std::nullopt;
  title.remove_prefix(tool_prefix.size());
  const std::size_t colon = title.find(": ");
  const auto family = record::find<capture::ToolFamily>(title.substr(0, colon));
  const std::string_view name = colon == title.npos ? "" : title.substr(colon + 2);
  if (!family || (colon != title.npos && !is_tool_name(name))) return std::nullopt;
  return ToolTitle{*family, std::string(name)};
}

std::string tool_body(std::string_view notes, std::string_view tool_text) {
  return tool_text.empty() ? std::string(notes)
                           : fmt::format("{}{}{}", notes, before_tool_text, tool_text);
}

// The search ends at the separator, so that tool text with such a line in it is not mistaken for
// the notes. The result starts with the line break before the name; if no further line follows,
// substr cuts the length to what is left.
std::string_view call_id_in(std::string_view body) {
  constexpr std::string_view name = "\ntool_call_id: ";
  const std::size_t line = body.substr(0, body.find(before_tool_text)).find(name);
  return line == body.npos ? "" : body.substr(line, body.find('\n', line + 1) - line);
}

std::string_view tool_text_in(std::string_view body) {
  const std::size_t line = body.find(before_tool_text);
  return line == body.npos ? "" : body.substr(line + before_tool_text.size());
}

// The outcome has to be the last line of the notes.
bool is_failed_call(std::string_view body) {
  return body.substr(0, body.find(before_tool_text)).ends_with("\noutcome: error");
}

bool is_normal_stop(std::string_view title) { return title == record::name(HookEvent::stop); }

std::string end_body(std::string_view reason) {
  return reason.empty() ? "" : fmt::format("{}{}", before_end_reason, reason);
}

std::string_view end_reason_in(std::string_view body) {
  return body.starts_with(before_end_reason) ? text::trim(body.substr(before_end_reason.size())) : "";
}

}  // namespace orvane::observation_text
