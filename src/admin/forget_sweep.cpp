/*
 * Resolves the project by its names, runs the sweep on it with the server's decay settings and
 * hands back the sweep's own report.
 */
#include "admin/forget_sweep.h"

namespace orvane::admin {

const record::Table& ForgetSweepRequest::table() {
  using R = ForgetSweepRequest;
  static const auto table =
      record::Table::of<R>("ForgetSweepRequest", {
                                                     record::required<&R::workspace>("workspace"),
                                                     record::required<&R::project>("project"),
                                                     record::defaulted<&R::dry_run>("dry_run"),
                                                 });
  return table;
}

knowledge::SweepReport forget_sweep(const ForgetSweepRequest& request, const Context& context) {
  const Scope project = find_project(context, request.workspace, request.project).ids;
  // has_model follows from the session worker alone: on a server without one the sweep is told
  // that there is no model.
  return knowledge::sweep(
      context.wiki, project, context.config.decay,
      {.is_preview = request.dry_run, .has_model = context.session_worker != nullptr},
      context.request.gone);
}

}  // namespace orvane::admin
