/*
 * Has the server's improver learn from one session and returns its report as JSON. auto_improve
 * first refuses retired arguments, then find_subject settles the project and the session within
 * one read of the store. Only after that read has ended does the improver run, with the configured
 * limits as changed by the arguments. Failures of the review or of the language model are turned
 * into errors for the client.
 */
#include <fmt/format.h>

#include "knowledge/error.h"
#include "knowledge/reviews/improver.h"
#include "llm/error.h"
#include "mcp/tools.h"
#include "store/learning/review_claims.h"

namespace orvane::mcp {
namespace {

// All fields are optional: an absent limit leaves the server's setting as it is, and an absent
// session_id means that one is looked for.
struct AutoImproveArgs {
  std::optional<std::string> session_id;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<std::uint64_t> min_observations;
  std::optional<std::uint64_t> min_session_duration_secs;
  std::optional<float> min_confidence;
  std::optional<std::uint64_t> max_input_tokens;
  std::optional<std::uint64_t> max_proposals;
  std::optional<bool> include_raw_fallback;
  // Whoever still sends these means that nothing is to be written.
  std::optional<json::Value> dry_run;
  std::optional<json::Value> stage;
  std::optional<json::Value> mode;

  // What a call is read with: the shown fields and the three retired ones. This tool does more
  // than read, so its arguments must all be known; without these entries a call with dry_run would
  // fail as having an unknown argument, and auto_improve could not tell what to set instead.
  static const record::Table& table() {
    using A = AutoImproveArgs;
    static const auto table = [] {
      // A copy, so the additions do not reach the table that clients see.
      std::vector<record::Field> fields = shown().fields();
      fields.push_back(record::optional<&A::dry_run>("dry_run"));
      fields.push_back(record::optional<&A::stage>("stage"));
      fields.push_back(record::optional<&A::mode>("mode"));
      return record::Table::of<A>("AutoImproveArgs", std::move(fields));
    }();
    return table;
  }
  // Tool::of finds this function by its name and makes the schema for clients from it. Under
  // another name it would go unnoticed, and clients would be shown the retired arguments too.
  static const record::Table& shown() {
    using record::optional;
    using A = AutoImproveArgs;
    static const auto table = record::Table::of<A>(
        "AutoImproveArgs",
        {
            optional<&A::session_id>("session_id")
                .says("Completed session UUID to review. Omit to review the latest completed\n"
                      "session without a persisted auto-improvement run in the resolved\n"
                      "current project."),
            optional<&A::project>("project").says(
                "Project to review. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            optional<&A::workspace>("workspace")
                .says("Workspace to review together with `project`. Session-aware clients may\n"
                      "omit both for the current project; static MCP clients must pass both."),
            optional<&A::min_observations>("min_observations")
                .count()
                .says("Override the minimum observation count for this run."),
            optional<&A::min_session_duration_secs>("min_session_duration_secs")
                .says("Override the minimum session span for this run."),
            optional<&A::min_confidence>("min_confidence")
                .says("Override the proposal confidence floor for this run."),
            optional<&A::max_input_tokens>("max_input_tokens")
                .count()
                .says("Override the approximate chars/4 input token budget for this run."),
            optional<&A::max_proposals>("max_proposals")
                .count()
                .says("Override the maximum validated proposal count for this run."),
            optional<&A::include_raw_fallback>("include_raw_fallback")
                .says("Include raw fallback context when the reviewer supports it."),
        });
    return table;
  }

  // Works on a copy, so the overrides hold for this call and the server's configuration stays as
  // it is.
  AutoImproveSettings limits(AutoImproveSettings settings) const {
    const auto lay_over = [](auto& setting, const auto& given) {
      // Asks whether a value was given, not whether it is true or above zero. So
      // include_raw_fallback = false switches off a setting that is on, and a given 0 replaces a
      // configured 5.
      if (given) setting = *given;
    };
    lay_over(settings.min_observations, min_observations);
    lay_over(settings.min_session_duration_secs, min_session_duration_secs);
    lay_over(settings.min_confidence, min_confidence);
    lay_over(settings.max_input_tokens, max_input_tokens);
    lay_over(settings.max_proposals_per_run, max_proposals);
    lay_over(settings.include_raw_fallback, include_raw_fallback);
    return settings;
  }
};

// A session, and a project that the caller may change.
struct Subject {
  Scope project;
  Uuid session;
};

// Goes from the project to the improver to the session, and throws at the first that does not fit.
// auto_improve relies on the check of the improver here, as it uses the pointer afterwards without
// another one.
Subject find_subject(const AutoImproveArgs& args, const ToolContext& context) {
  return context.store.read([&](db::Connection& db) -> Subject {
    const ResolvedScope found = scope_to_read(db, args, context);
    // scope_to_read settles the project for reading only. Learning may change it, so the same
    // project is looked up again by its id, this time with the right to write.
    const Scope project =
        scope::by_id(db, found.workspace, found.ids.project, context.viewer, Access::write).ids;
    // The pointer is null where no language model is configured, so it is tested before
    // can_learn() is called.
    if (!context.improver || !context.improver->can_learn())
      throw Error(Error::internal,
                  "memory_auto_improve not configured (set ORVANE_LLM_PROVIDER on the server)");
    const OwnerVisibility viewer = context.reader().sessions;
    if (const auto text = given(args.session_id)) {
      const auto id = Uuid::parse(*text);
      if (!id)
        throw Error(Error::invalid_params, "malformed record in store: invalid uuid: " + *text);
      const auto session = sessions::find(db, *id);
      // Somebody else's hidden session is reported as not found, so the answer does not give away
      // that it exists. An id without a stored session is not refused here but passed on to the
      // improver.
      if (session && !is_visible(session->owner, viewer))
        throw knowledge::ReviewError(knowledge::ReviewError::Kind::session_not_found, *id);
      return {project, *id};
    }
    // Searches with the caller's visibility, as above. Sessions that already had a run are left
    // out, so one of those has to be named by its id to be reviewed again.
    const auto latest = review_claims::latest_unreviewed(db, project, viewer);
    if (!latest)
      throw Error(Error::invalid_params,
                  "no completed session without an auto-improvement run found for the resolved "
                  "project; pass session_id to rerun a specific session");
    return {project, *latest};
  });
}

json::Value auto_improve(const AutoImproveArgs& args, ToolContext& context) {
  // Being there is enough, whatever the value: dry_run = false is refused like dry_run = true.
  // This comes first, so such a call neither reads the store nor reaches a language model.
  if (args.dry_run || args.stage || args.mode)
    throw Error(Error::invalid_params,
                "auto-improve dry_run/stage/mode arguments were removed; set "
                "[auto_improve].require_approval = true for manual review");
  // The learner is given the call's stop token, which fires when nobody waits for the answer any
  // more.
  const auto learner = knowledge::Learner::asked_by(
      context.caller, context.auth.distinguishes_operators(), context.stop);
  // Only the two kinds below are translated. What find_subject throws as an Error, such as a
  // malformed id, leaves with its own code and text. A review error adds its details to the
  // summary, while one of the language model is told by the summary alone.
  try {
    const Subject subject = find_subject(args, context);
    return record::to_json(context.improver->learn_from(
        subject.project, subject.session, args.limits(context.config.auto_improve), learner));
  } catch (const knowledge::ReviewError& error) {
    throw Error(
        Error::internal,
        fmt::format("{}: {}", knowledge::failure_summary("auto-improve", error), error.what()));
  } catch (const LlmError& error) {
    throw Error(Error::internal, knowledge::failure_summary("auto-improve", error));
  }
}

}  // namespace

// Only reaches_out is set. As reads_only stays false, Tool::of reads the arguments with
// record::exact, and clients are told that the call may change something and that repeating it may
// do so again.
Tool memory_auto_improve() {
  return Tool::of<AutoImproveArgs>("memory_auto_improve", "Review session learnings",
                                   {.reaches_out = true}, auto_improve);
}

}  // namespace orvane::mcp
