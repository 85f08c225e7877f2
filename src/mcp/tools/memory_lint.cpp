/*
 * Audits one project's memory and returns the result as JSON. The project is resolved first in a
 * store write, then knowledge::lint runs with the model, the space and the stop signal taken from
 * the context. The model is optional, so an audit can also run without one.
 */
#include "knowledge/meaning.h"
#include "knowledge/upkeep/lint.h"
#include "llm/chains.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct LintArgs {
  std::optional<bool> dry_run;
  std::optional<bool> no_llm;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = LintArgs;
    static const auto table = record::Table::of<A>(
        "LintArgs",
        {
            record::optional<&A::dry_run>("dry_run").says(
                "If true, don't write wiki/_lint/report.md. Default false."),
            record::optional<&A::no_llm>("no_llm").says(
                "If true, skip the LLM contradiction pass (rule-based only).\n"
                "Useful when a provider is configured but you only want the\n"
                "fast rule-based checks. Default false."),
            record::optional<&A::project>("project").says(
                "Project to audit. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace the project lives in. Session-aware clients may omit both scope\n"
                      "fields for the current project; static MCP clients must pass both."),
        });
    return table;
  }
};

json::Value lint(const LintArgs& args, ToolContext& context) {
  // for_writing resolves the project even for a dry run, hence the store write. Only the ids leave
  // it, so the audit itself starts after this write has ended.
  const Scope project = context.store.write("find_project_to_lint", [&](db::Connection& db) {
    return scope::for_writing(db, {args.workspace, args.project}, context.viewer, context.active)
        .ids;
  });
  // False when the context has no models, whatever no_llm says, which also keeps the lookup below
  // from going through an empty context.models. With models present and no_llm left out it is
  // true.
  const bool asks_model = context.models && !args.no_llm.value_or(false);
  // The model is null when asks_model is false, and the space is empty when the context has no
  // meaning. A dry run is passed on as is_preview.
  return record::to_json(
      knowledge::lint(context.wiki, context.config,
                        {.project = project,
                         .is_preview = args.dry_run.value_or(false),
                         .model = asks_model ? context.models->find(llm::Workload::lint) : nullptr,
                         .space = context.meaning ? context.meaning->space() : std::nullopt,
                         .is_awaited = true,
                         .stop = context.stop}));
}

}  // namespace

Tool memory_lint() {
  return Tool::of<LintArgs>("memory_lint", "Lint memory", {.reaches_out = true}, lint);
}

}  // namespace orvane::mcp
