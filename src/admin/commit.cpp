#include "admin/commit.h"

namespace orvane::admin {

const record::Table& CommitRequest::table() {
  static const auto table = record::Table::of<CommitRequest>("CommitRequest", {
      record::required<&CommitRequest::message>("message"),
  });
  return table;
}

const record::Table& CommitAnswer::table() {
  static const auto table = record::Table::of<CommitAnswer>("CommitResponse", {
      record::required<&CommitAnswer::committed>("committed"),
      record::optional<&CommitAnswer::oid>("oid").left_out(),
      record::optional<&CommitAnswer::reason>("reason").left_out(),
  });
  return table;
}

CommitAnswer commit(const CommitRequest& request, const Context& context) {
  const auto commit = context.wiki.history().commit(request.message);
  if (!commit) return {.reason = "nothing to commit"};
  return {.committed = true, .oid = *commit};
}

}  // namespace orvane::admin
