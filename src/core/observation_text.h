// The form in which titles and bodies of observations say more than text: hooks write it, and whoever
// tells of a session reads it back. Databases are full of it, so it must stay readable.
//
// The title of a tool call is "tool file: Edit". Its body begins with a line each for the tool's family,
// the call's id and its outcome, and "---" parts them from what the tool got or gave.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/capture/tool_family.h"

namespace orvane::observation_text {

struct ToolTitle {
  capture::ToolFamily family;
  std::string name{};  // empty where names are not recorded
};
// Only names that tell the calls of one tool from those of another are kept.
std::string tool_title(const ToolTitle& title);
// Nothing for titles of other observations.
std::optional<ToolTitle> read_tool_title(std::string_view title);

std::string tool_body(std::string_view notes, std::string_view tool_text);
// The whole line that names the call; empty where there is none.
std::string_view call_id_in(std::string_view body);
// What the tool got or gave.
std::string_view tool_text_in(std::string_view body);
bool is_failed_call(std::string_view body);

// Others name what broke off the agent's turn.
bool is_normal_stop(std::string_view title);

// Why the agent ended the session; empty if it did not say so.
std::string end_body(std::string_view reason);
std::string_view end_reason_in(std::string_view body);

}  // namespace orvane::observation_text
