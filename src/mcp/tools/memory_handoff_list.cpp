#include <algorithm>

#include "mcp/handoff_tools.h"
#include "mcp/tools.h"
#include "store/sessions/listing.h"

namespace orvane::mcp {
namespace {

struct HandoffListArgs {
  std::optional<bool> any_owner;
  std::optional<std::uint32_t> limit;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = HandoffListArgs;
    static const auto table = record::Table::of<A>(
        "HandoffListArgs",
        {
            record::optional<&A::any_owner>("any_owner")
                .says("Also list handoffs that belong to OTHER operators. Off by default:\n"
                      "on a shared server you only see your own plus the ones published to the\n"
                      "whole project. Root-only recovery; requires an explicit user request."),
            record::optional<&A::limit>("limit").says(
                "Maximum open handoffs to return (clamped to 1..=200, default 50)."),
            record::optional<&A::project>("project").says(
                "Project to list within. Session-aware clients may omit it for the\n"
                "current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to list within, together with `project`. Session-aware\n"
                      "clients may omit both for the current project; static MCP clients must\n"
                      "pass both."),
        });
    return table;
  }
};

// The latest work in the project, if that is what no handoff tells of.
std::optional<sessions::Activity> newer_work(db::Connection& db, const Scope& project,
                                             const std::vector<handoffs::Handoff>& listed,
                                             const OwnerVisibility& visibility,
                                             const ToolContext& context) {
  for (const sessions::Activity& latest : sessions::recently_active(
           db, project, visibility, now_micros() - sessions::recent_activity, 2)) {
    if (latest.session == context.own_session(db)) continue;
    if (latest.has_ended || latest.is_handed_off) break;
    if (!listed.empty() && listed.front().created_at >= latest.last_at) break;
    return latest;
  }
  return std::nullopt;
}

json::Value list(const HandoffListArgs& args, ToolContext& context) {
  const OwnerVisibility visibility = handoffs_of(args.any_owner.value_or(false), context);
  return context.store.read([&](db::Connection& db) -> json::Value {
    const Scope project = scope_to_read(db, args, context).ids;
    const auto open = handoffs::open(db, project, visibility, handoffs::Order::newest_first,
                                     std::clamp(args.limit.value_or(50), 1u, 200u));
    json::Array listed;
    for (const handoffs::Handoff& handoff : open) listed.push_back(json_of(handoff));
    json::Object answer = {{"handoffs", std::move(listed)}};
    if (const auto newer = newer_work(db, project, open, visibility, context)) {
      answer["newer_unended_session"] = record::to_json(sessions::ActivityEntry::of(*newer));
      answer["hint"] =
          "The newest work in this project is in a session that never ended (cut off, or still "
          "running) and is newer than every open handoff. To continue where it stopped, read it "
          "with memory_read_session_observations (that session_id, order \"desc\").";
    }
    return answer;
  });
}

}  // namespace

Tool memory_handoff_list() {
  return Tool::of<HandoffListArgs>("memory_handoff_list", "List handoffs", reads, list);
}

}  // namespace orvane::mcp
