/*
 * Sweeps one project, or previews the sweep, and returns a report short enough for an agent to
 * read. The operator check comes first, then the project is resolved for writing, and the finished
 * report is trimmed before it becomes JSON.
 */
#include "knowledge/upkeep/sweep.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct SweepArgs {
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<bool> dry_run;

  static const record::Table& table() {
    using A = SweepArgs;
    static const auto table = record::Table::of<A>(
        "SweepArgs",
        {
            record::optional<&A::project>("project").says(
                "Project to sweep. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&A::workspace>("workspace").says("The workspace of `project`."),
            record::optional<&A::dry_run>("dry_run").says("If true, preview only. Default false."),
        });
    return table;
  }
};

// An agent has to read all of it, and a first sweep may forget thousands of pages.
json::Value shortened(knowledge::SweepReport report) {
  constexpr std::size_t most = 50;
  json::Object not_listed;
  // Cuts the list in place and notes how many entries went: of 1,200 evicted pages the first 50
  // stay and `not_listed` says 1,150. A list of exactly 50 is left alone. This has to run before
  // the conversion to JSON, or the full lists would be sent.
  const auto shorten = [&](std::string_view name, auto& pages) {
    if (pages.size() <= most) return;
    not_listed[name] = pages.size() - most;
    pages.resize(most);
  };
  shorten("evicted", report.evicted);
  shorten("compacted", report.compacted);
  shorten("merged", report.merged);
  shorten("expired", report.expired);
  json::Value answer = record::to_json(report);
  // Added only if a list was cut, so without this key the report is complete.
  if (!not_listed.empty()) answer.get_object()["not_listed"] = std::move(not_listed);
  return answer;
}

json::Value sweep(const SweepArgs& args, ToolContext& context) {
  // Stands before the project lookup, so a caller who is refused here learns nothing about the
  // project.
  context.require_operator();
  const Scope project = project_to_write({args.workspace, args.project}, context).scope.ids;
  // The sweep is told only whether a consolidator exists; the consolidator itself is not handed
  // over.
  return shortened(knowledge::sweep(
      context.wiki, project, context.config.decay,
      {.is_preview = args.dry_run.value_or(false), .has_model = context.consolidator != nullptr},
      context.stop));
}

}  // namespace

Tool memory_forget_sweep() {
  return Tool::of<SweepArgs>("memory_forget_sweep", "Sweep expired memory",
                             {.destroys = true, .repeats_harmlessly = true}, sweep);
}

}  // namespace orvane::mcp
