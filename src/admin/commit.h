// POST /admin/commit
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

struct CommitRequest {
  std::string message;
  static const record::Table& table();
};

struct CommitAnswer {
  bool committed = false;
  std::optional<std::string> oid;
  std::optional<std::string> reason;                   // why there was nothing to do
  std::vector<wiki::HistoryHealth::LeftOut> left_out;  // files that no commit can take

  static const record::Table& table();
};

// Commits what has changed in the wiki.
CommitAnswer commit(const CommitRequest& request, const Context& context);

}  // namespace orvane::admin
