/*
 * Turns a request into the options of one lint run and returns its report as it is. Where the
 * server has no language models or no meaning service, the run still takes place, with a null
 * model or an empty space.
 */
#include "admin/lint.h"

#include <fmt/format.h>

#include "knowledge/meaning.h"
#include "knowledge/upkeep/lint.h"
#include "llm/chains.h"

namespace orvane::admin {

const record::Table& LintRequest::table() {
  using R = LintRequest;
  static const auto table = record::Table::of<R>(
      "LintRequest", {
                         record::defaulted<&R::workspace>("workspace"),
                         record::defaulted<&R::project>("project"),
                         record::defaulted<&R::dry_run>("dry_run"),
                         record::defaulted<&R::no_llm>("no_llm"),
                         record::optional<&R::code_stale>("code_stale").left_out(),
                     });
  return table;
}

knowledge::LintReport lint(const LintRequest& request, const Context& context) {
  // 512 items pass and 513 are refused, before the project is looked up.
  if (request.code_stale && request.code_stale->size() > LintRequest::most_drift)
    throw Refusal(400,
                  fmt::format("code_stale exceeds maximum of {} items", LintRequest::most_drift));
  const bool asks_model = context.models && !request.no_llm;
  // The project is resolved while these options are built, thus before the run begins. gone is
  // handed on as the signal to stop.
  return knowledge::lint(
      context.wiki, context.config,
      {.project = find_project(context, request.workspace, request.project).ids,
       .drift = request.code_stale,
       .is_preview = request.dry_run,
       .model = asks_model ? context.models->find(llm::Workload::lint) : nullptr,
       .space = context.meaning ? context.meaning->space() : std::nullopt,
       .is_awaited = true,
       .stop = context.request.gone});
}

}  // namespace orvane::admin
