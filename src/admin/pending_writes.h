// /admin/pending-writes: changes of pages that wait for somebody's decision, and those that are
// decided.
//
// Below /admin/pending-writes/{id} the project stands in the query, also of a POST.
#pragma once

#include "admin/operation.h"
#include "store/learning/proposals.h"

namespace orvane::admin {

struct PendingWritesQuery {
  std::string workspace;
  std::string project;
  std::optional<std::string> status;
  std::uint64_t limit = 50;

  static const record::Table& table();
};
// The newest first.
std::vector<ProposalSummary> list_pending_writes(const PendingWritesQuery& query,
                                                 const Context& context);

struct PendingWriteQuery {
  std::string workspace;
  std::string project;

  static const record::Table& table();
};
Proposal show_pending_write(const PendingWriteQuery& query, const Context& context);

struct PendingWriteDiff {
  std::string proposal_id;
  std::string diff;

  static const record::Table& table();
};
PendingWriteDiff compare_pending_write(const PendingWriteQuery& query, const Context& context);

struct PendingWriteDecision {
  std::string status;
  std::optional<std::string> page_id;  // of the version that it became

  static const record::Table& table();
};
PendingWriteDecision approve_pending_write(const Context& context);

struct RejectRequest {
  std::optional<std::string> reason;

  static const record::Table& table();
};
PendingWriteDecision reject_pending_write(const RejectRequest& request, const Context& context);

}  // namespace orvane::admin
