/*
 * Resolves a workspace and project name, with an optional repository identity, to a project
 * coordinate. The query's texts are checked and turned into a CoordinateQuestion, which the store
 * answers in one read. Input that fails a check ends as a 400 before that read.
 */
#include "admin/project_coordinate.h"

#include "base/text.h"

namespace orvane::admin {

const record::Table& CoordinateQuery::table() {
  using Q = CoordinateQuery;
  static const auto table = record::Table::of<Q>(
      "ProjectCoordinateQuery", {
                                    record::required<&Q::workspace>("workspace"),
                                    record::required<&Q::project>("project"),
                                    record::optional<&Q::identity>("identity"),
                                    record::optional<&Q::identity_source>("identity_source"),
                                    record::optional<&Q::identity_style>("identity_style"),
                                });
  return table;
}

projects::Coordinate project_coordinate(const CoordinateQuery& query, const Context& context) {
  projects::CoordinateQuestion question{.workspace = query.workspace, .project = query.project};
  if (text::is_blank(query.workspace) || text::is_blank(query.project))
    throw Refusal(400, "workspace and project must be non-empty");
  // Both or neither: this is what allows identity_source to be dereferenced below once identity is
  // known to be there.
  if (query.identity.has_value() != query.identity_source.has_value())
    throw Refusal(400, "identity and identity_source must be provided together");
  if (query.identity) {
    question.identity = accept_identity(*query.identity, *query.identity_source);
    if (!question.identity) throw Refusal(400, "invalid repository identity");
  }
  // Without a style the question keeps its initial one; an unknown style is refused, not ignored.
  // Blanks around the word don't matter.
  if (query.identity_style) {
    const auto style = record::find<IdentityStyle>(text::trim(*query.identity_style));
    if (!style) throw Refusal(400, "invalid identity_style");
    question.style = *style;
  }
  return context.store.read(
      [&](db::Connection& db) { return projects::coordinate_of(db, question); });
}

}  // namespace orvane::admin
