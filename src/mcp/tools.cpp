/*
 * Gathers the tools into one list and decides by profile which names belong to a client's
 * selection. The query of a client's URL goes through profile_of, and the profile that comes out
 * can be given to is_in_profile together with a tool's name. Without a profile in the query the
 * result is empty, which leaves the choice to the caller.
 */
#include "mcp/tools.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/error.h"

namespace orvane::mcp {

// Each call makes all tools anew, with their schemas and descriptions. A new tool has to be
// entered here as well as declared in the header.
std::vector<Tool> all_tools() {
  return {memory_auto_improve(),
          memory_briefing(),
          memory_consolidate(),
          memory_delete_page(),
          memory_explore(),
          memory_feedback(),
          memory_forget_sweep(),
          memory_handoff_accept(),
          memory_handoff_begin(),
          memory_handoff_cancel(),
          memory_handoff_list(),
          memory_install_self_routing(),
          memory_lint(),
          memory_message_cancel(),
          memory_message_list(),
          memory_message_pop(),
          memory_message_send(),
          memory_patch_page(),
          memory_query(),
          memory_read_page(),
          memory_read_session_observations(),
          memory_recent(),
          memory_resolve_write_target(),
          memory_restore_page(),
          memory_status(),
          memory_write_page(),
          memory_write_pages_batch()};
}

const record::Names& names_of(ToolProfile) {
  static const record::Names names(
      "McpToolProfile",
      {
          {ToolProfile::full, "full", {}, "All tools, each with all that there is to say of it"},
          {ToolProfile::core,
           "core",
           {},
           "Compact 8-tool daily coding surface (`query`, `read_page`, `recent`, `write_page`, "
           "`patch_page`, `handoff_list`, `handoff_accept`, `feedback`)"},
      });
  return names;
}

// `full` admits any name without looking it up. The names for `core` are also listed in the
// description in names_of, so both have to change together.
bool is_in_profile(ToolProfile profile, std::string_view tool) {
  static constexpr std::string_view core[] = {
      "memory_query",      "memory_read_page",    "memory_recent",         "memory_write_page",
      "memory_patch_page", "memory_handoff_list", "memory_handoff_accept", "memory_feedback"};
  return profile == ToolProfile::full || std::ranges::count(core, tool) > 0;
}

std::optional<ToolProfile> profile_of(std::string_view query) {
  std::optional<ToolProfile> result;
  for (const std::string_view piece : text::split(query, '&')) {
    const std::string_view key = piece.substr(0, piece.find('='));
    if (key != "profile") continue;
    // For "profile=core" the value starts at 8. A bare "profile" has no '=' and is 7 long, so the
    // smaller number keeps substr within the piece and the value is empty.
    const std::string_view value = piece.substr(std::min(key.size() + 1, piece.size()));
    const auto profile = record::find<ToolProfile>(value);
    if (!profile) {
      throw Error(Error::invalid_params,
                  fmt::format("unknown MCP tool profile '{}': expected 'full' or 'core'", value));
    }
    // Where the key is repeated, the profile with fewer tools wins: "profile=full&profile=core"
    // gives core in either order. This rests on the enum listing `full` before `core`.
    result = std::max(result.value_or(*profile), *profile);
  }
  return result;
}

}  // namespace orvane::mcp
