/*
 * Has the consolidator turn one recorded session into wiki pages and returns what was written or
 * previewed as JSON. The handler first makes sure that there is a consolidator, then finds the
 * session and checks that the caller may write to its project, and only after that starts the
 * work. One request serves both modes, a single page or a fan-out by topic. A session is settled
 * only after a page was really written, so a preview leaves it as it was.
 */
#include <fmt/format.h>

#include "core/page_path.h"
#include "knowledge/error.h"
#include "knowledge/sessions/consolidator.h"
#include "mcp/session_page.h"
#include "mcp/tools.h"
#include "store/sessions/listing.h"

namespace orvane::mcp {
namespace {

using knowledge::PageOutcome;

struct ConsolidateArgs {
  std::optional<std::string> session_id;
  std::optional<bool> dry_run;
  std::optional<bool> multi_page;
  std::optional<std::string> instructions;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = ConsolidateArgs;
    static const auto table = record::Table::of<A>(
        "ConsolidateArgs",
        {
            record::optional<&A::session_id>("session_id")
                .says("UUID of the session to consolidate. Omit to consolidate the latest\n"
                      "completed session in the resolved project; pass it to target a\n"
                      "specific session."),
            record::optional<&A::dry_run>("dry_run").says(
                "If true, preview without writing. Default false."),
            record::optional<&A::multi_page>("multi_page")
                .says("If true, multi-page atomic fan-out. Default false (single page)."),
            record::optional<&A::instructions>("instructions")
                .says("One-off advisory project preferences appended to the consolidation\n"
                      "prompt as untrusted JSON data (sanitized, 2,000-character cap).\n"
                      "Overrides the project's standing\n"
                      "`_prompts/consolidation.md` page for this call only."),
            record::optional<&A::project>("project").says(
                "Project whose latest completed session is meant, where no `session_id` says\n"
                "which one. Session-aware clients may omit it for the current project."),
            record::optional<&A::workspace>("workspace").says("The workspace of `project`."),
        });
    return table;
  }
};

// An empty result means that no session was named and that the caller has to pick one. Text that
// is no UUID is an error, so a mistyped id cannot quietly lead to the latest session being
// consolidated instead.
std::optional<Uuid> asked_session(const ConsolidateArgs& args) {
  const auto text = given(args.session_id);
  if (!text) return std::nullopt;
  const auto id = Uuid::parse(*text);
  if (!id) throw Error(Error::invalid_params, "malformed record in store: invalid uuid: " + *text);
  return id;
}

// In the project where it did most, which the caller must be allowed to change.
sessions::Session find_session(const ConsolidateArgs& args, const ToolContext& context) {
  std::optional<Uuid> id = asked_session(args);
  return context.store.read([&](db::Connection& db) {
    // The same visibility serves the search for the latest session and the check on the one found,
    // so both ways of choosing a session obey one rule.
    const OwnerVisibility viewer = context.reader().sessions;
    // Project and workspace are looked at only in this branch. With a session id they play no
    // part, and the scope comes from the session itself.
    if (!id) {
      const ResolvedScope scope = scope_to_read(db, args, context);
      id = sessions::latest_ended(db, scope.ids, viewer);
      if (!id)
        throw Error(
            Error::invalid_params,
            fmt::format(
                "no completed session in {}; pass session_id to consolidate a specific session",
                scope.label()));
    }
    auto session = sessions::find(db, *id);
    // A session that the viewer may not see gives the same error as one that does not exist, so
    // the answer does not give away that it is there.
    if (!session || !is_visible(session->owner, viewer))
      throw knowledge::ConsolidateError(knowledge::ConsolidateError::Kind::session_not_found,
                                          id->text());
    // This has to happen before the access check, so that permission is asked for the very project
    // that the request will carry. Where no main project is found, the scope stored with the
    // session stays.
    session->scope = sessions::main_project(db, *id).value_or(session->scope);
    const projects::Project project = projects::require(db, session->scope);
    // Called for its check alone, and the result is dropped. The session was found with read
    // visibility, which says nothing about the right to write.
    scope::by_id(db, project.workspace_name, project.scope.project, context.viewer, Access::write);
    return *std::move(session);
  });
}

// `dry_run` tells what happened to this page, not what the caller asked for. An outcome without a
// version gives a null `page_id`.
json::Object json_of(const PageOutcome& outcome) {
  return {{"path", outcome.path},
          {"dry_run", outcome.what == PageOutcome::What::previewed},
          {"new_title", outcome.title},
          {"new_body_markdown", outcome.body},
          {"page_id", outcome.version ? json::Value(outcome.version->text()) : json::Value()},
          {"tags", record::to_json(outcome.tags)}};
}

json::Value consolidate_session(const ConsolidateArgs& args, ToolContext& context) {
  // Tested before the session is looked up, so a server without a consolidator gives this answer
  // whatever session was named.
  if (!context.consolidator)
    throw Error(Error::internal,
                "memory_consolidate not configured (set ORVANE_LLM_PROVIDER and the provider's "
                "required credentials; providers without a built-in model also require "
                "ORVANE_LLM_MODEL)");
  // The lookup runs while the request is being built, so a bad id or a refused project throws
  // before the consolidator is called.
  const knowledge::ConsolidationRequest request{.session = find_session(args, context),
                                                  .caller = context.caller,
                                                  .instructions = given(args.instructions),
                                                  .is_preview = args.dry_run.value_or(false),
                                                  .is_awaited = true,
                                                  .stop = context.stop};
  if (!args.multi_page.value_or(false)) {
    const PageOutcome outcome = context.consolidator->consolidate(request);
    // Previews, and any other outcome that is not `written`, leave the session unsettled.
    if (outcome.what == PageOutcome::What::written) settle_consolidation(request.session, context);
    return json_of(outcome);
  }
  const knowledge::TopicOutcomes found = context.consolidator->consolidate_by_topic(request);
  json::Array outcomes, left_out;
  for (const PageOutcome& outcome : found.pages) {
    // A fan-out can write pages on many topics, but only a page whose path names a session settles
    // it. If two topic pages and one session page are written, this runs once; with the topic
    // pages alone it does not run.
    if (outcome.what == PageOutcome::What::written && page_path::session_of(outcome.path))
      settle_consolidation(request.session, context);
    outcomes.push_back(json_of(outcome));
  }
  for (const auto& [path, reason] : found.left_out)
    left_out.push_back(json::Object{{"path", path}, {"reason", reason}});
  json::Object answer = {{"outcomes", std::move(outcomes)}};
  // The key is there only when something was left out, so its presence alone tells the caller that
  // the fan-out was not complete.
  if (!left_out.empty()) answer["left_out"] = std::move(left_out);
  return answer;
}

}  // namespace

Tool memory_consolidate() {
  return Tool::of<ConsolidateArgs>("memory_consolidate", "Consolidate session",
                                   {.reaches_out = true}, consolidate_session);
}

}  // namespace orvane::mcp
