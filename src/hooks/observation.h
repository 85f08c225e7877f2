// What is kept of an event: texts without secrets, as long as they are worth reading again.
#pragma once

#include "core/sanitize.h"
#include "core/settings.h"
#include "hooks/event.h"
#include "store/observations.h"

namespace orvane::hooks {

// The caller adds the session, its project and the time.
//
// The body of a tool call begins with a line each for its family, its id and its outcome, and "---"
// parts them from the text. Readers tell failed calls by the line "outcome: error" before it, and
// the tools of a session by the titles.
observations::NewObservation observation_of(const Event& event, const Config& config,
                                            const Sanitizer& sanitizer);

// --- Reading it back -----------------------------------------------------------------------------

struct ToolTitle {
  capture::ToolFamily family;
  std::string name;  // empty where names are not recorded
};
// Nothing for titles of other observations.
std::optional<ToolTitle> read_tool_title(std::string_view title);

bool is_failed_call(std::string_view body);

// What the tool got or gave.
std::string_view tool_text_in(std::string_view body);

// Others name what broke off the agent's turn.
bool is_normal_stop(std::string_view title);

// Why the agent ended the session, if it said so.
std::string_view end_reason_in(std::string_view body);

}  // namespace orvane::hooks
