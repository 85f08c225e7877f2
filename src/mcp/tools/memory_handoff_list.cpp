/*
 * Lists the open handoffs of one project that the caller may see, newest first, without claiming
 * them. Scope resolution, the query, the conversion to JSON and the note on unfinished work share
 * one store read, so they all use the same connection.
 */
#include <algorithm>

#include "mcp/handoff_tools.h"
#include "mcp/tools.h"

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

json::Value list(const HandoffListArgs& args, ToolContext& context) {
  const OwnerVisibility visibility = handoffs_of(args.any_owner.value_or(false), context);
  return context.store.read([&](db::Connection& db) -> json::Value {
    const Scope project = scope_to_read(db, args, context).ids;
    // A missing limit gives 50, 0 is raised to 1 and 500 is lowered to 200.
    const auto open = handoffs::open(db, project, visibility, handoffs::Order::newest_first,
                                     std::clamp(args.limit.value_or(50), 1u, 200u));
    json::Array listed;
    // Takes the same visibility as the query, so selection and rendering go by one ownership rule.
    for (const handoffs::Handoff& handoff : open) listed.push_back(json_of(db, handoff, visibility));
    json::Object answer = {{"handoffs", std::move(listed)}};
    // The front element is the newest handoff only because of the order requested above; another
    // order would change which one is passed on. The pointer refers into open, which lives until
    // the lambda returns, and is null when the list is empty.
    tell_unfinished_work(answer, db, {project, visibility, {}, context.own_session()},
                         open.empty() ? nullptr : &open.front());
    return answer;
  });
}

}  // namespace

Tool memory_handoff_list() {
  return Tool::of<HandoffListArgs>("memory_handoff_list", "List handoffs", reads, list);
}

}  // namespace orvane::mcp
