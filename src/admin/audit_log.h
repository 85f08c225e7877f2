// GET /admin/audit-log
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"
#include "store/people/audit_log.h"

namespace orvane::admin {

struct AuditLogQuery {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> op;
  std::optional<std::int64_t> before_id;  // the last one of the page before
  std::optional<std::uint64_t> limit;     // 50; at most 200

  static const record::Table& table();
};

struct AuditLogPage {
  std::vector<audit::Event> events;  // the newest first

  static const record::Table& table();
};

AuditLogPage audit_log(const AuditLogQuery& query, const Context& context);

}  // namespace orvane::admin
