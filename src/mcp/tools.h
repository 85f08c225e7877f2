// The tools, and which of them a client gets to see.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "mcp/tool.h"

namespace orvane::mcp {

Tool memory_auto_improve();
Tool memory_briefing();
Tool memory_consolidate();
Tool memory_delete_page();
Tool memory_explore();
Tool memory_feedback();
Tool memory_forget_sweep();
Tool memory_handoff_accept();
Tool memory_handoff_begin();
Tool memory_handoff_cancel();
Tool memory_handoff_list();
Tool memory_install_self_routing();
Tool memory_lint();
Tool memory_message_cancel();
Tool memory_message_list();
Tool memory_message_pop();
Tool memory_message_send();
Tool memory_patch_page();
Tool memory_query();
Tool memory_read_page();
Tool memory_read_session_observations();
Tool memory_recent();
Tool memory_resolve_write_target();
Tool memory_restore_page();
Tool memory_status();
Tool memory_write_page();
Tool memory_write_pages_batch();

// In the order of their names.
std::vector<Tool> all_tools();

// A model pays for each definition in every turn, so it gets few words of each tool. Clients may ask for less,
// the eight tools of daily work, or for `full`, all that there is to say of all tools. A later profile shows
// fewer tools.
enum class ToolProfile { full, core };
const record::Names& names_of(ToolProfile);
bool is_in_profile(ToolProfile profile, std::string_view tool);

// What "?profile=core" in a client's URL asks for, if anything. All but the two names is refused: a guess
// could give an agent more than its user meant.
std::optional<ToolProfile> profile_of(std::string_view query);

}  // namespace orvane::mcp
