#include "mcp/reasoning.h"
#include "mcp/tools.h"
#include "store/pages.h"
#include "store/project_snapshot.h"

namespace orvane::mcp {
namespace {

constexpr std::uint64_t usual_recent_pages = 10;

struct ExploreArgs {
  std::optional<std::string> focus;
  std::optional<std::uint64_t> recent_pages_limit;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<ReasoningTier> reasoning;

  static const record::Table& table() {
    using A = ExploreArgs;
    static const auto table = record::Table::of<A>(
        "ExploreArgs",
        {
            record::optional<&A::focus>("focus").says(
                "Optional topic to bias the digest toward (e.g. \"recent rules\",\n"
                "\"pending handoffs\", or a free-form question). When absent the\n"
                "digest covers the project broadly."),
            record::optional<&A::recent_pages_limit>("recent_pages_limit")
                .count()
                .says("How many recently-updated pages the underlying briefing should\n"
                      "consider (default 10)."),
            record::optional<&A::project>("project").says(
                "Project to explore. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to explore together with `project`. Session-aware clients may\n"
                      "omit both for the current project; static MCP clients must pass both."),
            record::optional<&A::reasoning>("reasoning")
                .says(
                    "Reasoning effort for the LLM digest: one of `minimal` (default), `low`,\n"
                    "`medium`, `high`, `max`. Higher tiers give the model a larger token budget.\n"
                    "Inert when no LLM provider is configured (the briefing-only path). An\n"
                    "unknown value is rejected."),
        });
    return table;
  }
};

json::Value explore(const ExploreArgs& args, ToolContext& context) {
  const Reader reader = context.reader();
  std::vector<Uuid> shown;
  const auto snapshot = context.store.read([&](db::Connection& db) {
    const Scope project = scope_to_read(db, args, context).ids;
    auto read = ProjectSnapshot::read(db, project, reader,
                                      args.recent_pages_limit.value_or(usual_recent_pages));
    for (const auto* list : {&read.rules, &read.slots, &read.recent_pages, &read.pinned})
      for (const SnapshotPage& page : *list)
        if (const auto id = pages::latest_id(db, project, page.path)) shown.push_back(*id);
    return read;
  });
  context.notes.shown(shown, context.key);
  return {{"prose", nullptr},
          {"reason", "no LLM provider configured; returning structured briefing instead"},
          {"briefing", record::to_json(snapshot)}};
}

}  // namespace

Tool memory_explore() {
  constexpr Effects effects{.reads_only = true, .repeats_harmlessly = true, .reaches_out = true};
  return Tool::of<ExploreArgs>("memory_explore", "Explore memory", effects, explore);
}

}  // namespace orvane::mcp
