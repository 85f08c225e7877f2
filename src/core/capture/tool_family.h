// What kind of thing an agent's tool does, told by its name.
#pragma once

#include <string_view>

#include "base/record.h"
#include "core/agent_kind.h"

namespace orvane::capture {

enum class ToolFamily {
  file,         // reads or writes files that it names
  search_list,  // searches or lists folders
  non_file,     // runs commands, looks at the web, asks people, hands work on
  unknown,
};
const record::Names& names_of(ToolFamily);

ToolFamily tool_family(AgentKind agent, std::string_view tool);

// Whether its result tells what another agent has done and read.
bool runs_agent(std::string_view tool);
// Whether it shows what a person has open, and no argument says what that is.
bool shows_open_file(std::string_view tool);

}  // namespace orvane::capture
