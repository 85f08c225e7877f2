/*
 * Records a rating of one wiki page, with an optional short reason, and answers with the salience
 * that results. The path and the reason are dealt with first; then a single write callback
 * resolves the scope, checks whose page it is and stores the signal. After the write, the signals
 * about search usefulness are also passed to the notes under the caller's key, while the others
 * are reported as routed to lint.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "core/page_path.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "store/pages/feedback.h"

namespace orvane::mcp {
namespace {

constexpr std::size_t longest_reason = 500;  // characters

struct FeedbackArgs {
  std::string path;
  // Has no initial value of its own. The table marks it as required, so it has to be filled before
  // the handler reads it.
  FeedbackKind signal;
  std::optional<std::string> reason;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    static const auto table = record::Table::of<FeedbackArgs>(
        "FeedbackArgs",
        {
            record::required<&FeedbackArgs::path>("path").says(
                "Exact wiki path of the page you are rating — copy it from the\n"
                "`memory_query` / `memory_read_page` hit."),
            record::required<&FeedbackArgs::signal>("signal").says("Quality signal to record."),
            record::optional<&FeedbackArgs::reason>("reason").says(
                "Optional short note on *why*, especially for `stale` / `wrong`\n"
                "(e.g. \"we moved off Postgres in March\"). Shows up in the lint\n"
                "report. Sanitized and stored as a single line capped at 500 characters."),
            record::optional<&FeedbackArgs::project>("project").says(
                "Project the page lives in. Session-aware clients may omit it for the\n"
                "current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&FeedbackArgs::workspace>("workspace")
                .says("Workspace to use together with `project`. Session-aware clients may omit\n"
                      "both for the current project; static MCP clients must pass both."),
        });
    return table;
  }
};

// Secrets go before it is cut: half a secret would not be recognised.
std::optional<std::string> one_line(const std::optional<std::string>& reason,
                                    const Sanitizer& sanitizer) {
  if (!reason) return std::nullopt;
  std::string line = text::collapse_white_space(sanitizer.clean(*reason));
  std::string_view rest = line;
  // Counts code points, not bytes, so the cut cannot split a character. With 600 characters of two
  // bytes each, 500 steps leave 200 bytes in `rest`, and the line shrinks from 1,200 to 1,000
  // bytes. `rest` looks into the buffer of `line`, which must therefore stay untouched until the
  // resize.
  for (std::size_t i = 0; i < longest_reason && !rest.empty(); ++i) text::next_code_point(rest);
  line.resize(line.size() - rest.size());
  // A reason of which nothing is left after cleaning counts as no reason at all.
  return line.empty() ? std::nullopt : std::optional(line);
}

json::Value feedback(const FeedbackArgs& args, ToolContext& context) {
  // Checked ahead of the write, so a malformed path never starts one.
  if (const auto fault = page_path::form_fault(args.path))
    throw Error(Error::invalid_params, "invalid path: invalid page path: " + *fault);
  const auto reason = one_line(args.reason, context.sanitizer);
  // Set inside the callback and kept outside it, because the notes need the resolved scope once
  // the write is done.
  Scope scope;
  const auto effect = context.store.write("record_page_feedback", [&](db::Connection& db) {
    scope =
        scope::for_writing(db, {args.workspace, args.project}, context.viewer, context.active).ids;
    // Someone else's page gives the same empty result as a path without a page, so the error below
    // does not reveal that the page exists.
    if (pages::belongs_to_others(db, scope, args.path, context.reader())) return std::optional<page_feedback::Effect>();
    return page_feedback::record(db, scope, args.path, args.signal, reason, context.caller.user_id,
                                 context.config.decay.salience_default);
  });
  if (!effect) {
    throw Error(Error::invalid_params,
                fmt::format("no current page at path {} in the resolved project", args.path));
  }
  const bool is_about_search =
      args.signal == FeedbackKind::helpful || args.signal == FeedbackKind::not_helpful;
  // Reached only once the rating is stored, since the note needs the page id from its effect.
  // `helpful` passes true and `not_helpful` false; a signal such as `stale` skips this and comes
  // back with `routed_to_lint` true.
  if (is_about_search) {
    context.notes.used(context.key, context.viewer, scope, effect->page,
                       args.signal == FeedbackKind::helpful);
  }
  return {{"recorded", true},
          {"path", args.path},
          {"page_id", effect->page.text()},
          {"signal", record::name(args.signal)},
          {"salience", effect->salience},
          {"routed_to_lint", !is_about_search}};
}

}  // namespace

Tool memory_feedback() {
  return Tool::of<FeedbackArgs>("memory_feedback", "Record recall feedback", {.destroys = true},
                                feedback);
}

}  // namespace orvane::mcp
