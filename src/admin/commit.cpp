/*
 * Commits the wiki's changes under the caller's message and reports the new commit, or why there
 * was none, together with the files that no commit can take.
 */
#include "admin/commit.h"

namespace orvane::admin {

const record::Table& CommitRequest::table() {
  static const auto table = record::Table::of<CommitRequest>(
      "CommitRequest", {
                           record::required<&CommitRequest::message>("message"),
                       });
  return table;
}

const record::Table& CommitAnswer::table() {
  static const auto table = record::Table::of<CommitAnswer>(
      "CommitResponse", {
                            record::required<&CommitAnswer::committed>("committed"),
                            record::optional<&CommitAnswer::oid>("oid").left_out(),
                            record::optional<&CommitAnswer::reason>("reason").left_out(),
                            record::defaulted<&CommitAnswer::left_out>("left_out"),
                        });
  return table;
}

CommitAnswer commit(const CommitRequest& request, const Context& context) {
  // An empty result means that nothing had changed; it is answered as a normal outcome, not as a
  // refusal.
  const auto commit = context.wiki.history().commit(request.message);
  // The health report is read after the commit, so left_out is filled in whether or not a commit
  // was made.
  CommitAnswer answer{.committed = commit.has_value(),
                      .oid = commit,
                      .left_out = context.wiki.history().health().report().left_out};
  if (!commit) answer.reason = "nothing to commit";
  return answer;
}

}  // namespace orvane::admin
