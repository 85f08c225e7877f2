/*
 * Answers one tool call with a JSON picture of a project: a snapshot of its pages, the sessions
 * lately active in it and the scope that was read. The table turns the incoming arguments into a
 * struct, and the handler then does its database work in a single read callback, so every part of
 * the answer comes from the same connection and the same resolved scope. Keys that the snapshot
 * does not have itself are added to its JSON object at the end.
 */
#include <algorithm>

#include "mcp/tools.h"
#include "store/search/project_snapshot.h"
#include "store/sessions/latest_work.h"

namespace orvane::mcp {
namespace {

struct BriefingArgs {
  std::optional<std::uint64_t> recent_pages_limit;
  std::optional<std::uint64_t> recent_sessions_limit;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<bool> settled_first;

  static const record::Table& table() {
    using A = BriefingArgs;
    // Built on the first call and shared by later ones; the language makes the initialisation of a
    // local static thread-safe.
    static const auto table = record::Table::of<A>(
        "BriefingArgs",
        {
            record::optional<&A::recent_pages_limit>("recent_pages_limit")
                .count()
                .says("How many recently-updated pages to include (default 10, max 100)."),
            record::optional<&A::recent_sessions_limit>("recent_sessions_limit")
                .count()
                .says("How many sessions to include in `recent_sessions` (default 5, max 50).\n"
                      "Raise it to see every harness active in a busy project before addressing a "
                      "message."),
            record::optional<&A::project>("project").says(
                "Project to brief on. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to brief together with `project`. Session-aware clients may\n"
                      "omit both for the current project; static MCP clients must pass both."),
            record::optional<&A::settled_first>("settled_first")
                .says("Lead the briefing with the project's settled rule/decision pages\n"
                      "(highest-standing, ordered by evidence then recency). Default `false`\n"
                      "leaves the briefing shape unchanged."),
        });
    return table;
  }
};

json::Value briefing(const BriefingArgs& args, ToolContext& context) {
  const Reader reader = context.reader();
  return context.store.read([&](db::Connection& db) {
    const ResolvedScope scope = scope_to_read(db, args, context);
    warn_if_guessed(scope, context);
    auto snapshot =
        ProjectSnapshot::read(db, scope.ids, reader, args.recent_pages_limit.value_or(10));
    // An empty optional does not equal true, so leaving the argument out and passing false both
    // keep `settled` as the snapshot read it.
    if (args.settled_first == true) snapshot.settled = settled_pages(db, scope.ids, reader);

    std::vector<sessions::ActivityEntry> recent;
    // The cutoff is a point in microseconds, counted back from now. The limit is forced into range
    // instead of being refused: 0 becomes 1, 80 becomes 50, and no value gives 5.
    for (const sessions::Activity& activity : sessions::recently_active(
             db, scope.ids, reader.sessions, now_micros() - sessions::recent_activity,
             std::clamp<std::uint64_t>(args.recent_sessions_limit.value_or(5), 1, 50))) {
      recent.push_back(sessions::ActivityEntry::of(activity));
      // Set here because the conversion sees only the activity and cannot know which session is
      // asking.
      recent.back().current = activity.session == context.own_session();
    }
    json::Value answer = record::to_json(snapshot);
    answer.as_object()["recent_sessions"] = record::to_json(recent);
    answer.as_object()["scope"] = json_of(scope);
    return answer;
  });
}

}  // namespace

Tool memory_briefing() {
  return Tool::of<BriefingArgs>("memory_briefing", "Project briefing", reads, briefing);
}

}  // namespace orvane::mcp
