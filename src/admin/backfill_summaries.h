// POST /admin/sessions/backfill-summaries
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"

namespace orvane::admin {

struct BackfillSummariesRequest {
  std::uint64_t ended_before_days = 0;
  std::uint32_t limit = 200;
  std::optional<std::string> after;  // of the last answer
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool confirm = false;  // without it nothing is written
  static const record::Table& table();
};

struct BackfillSummariesAnswer {
  std::uint64_t selected = 0;
  std::uint64_t substantive = 0;     // that got their page, or would
  std::uint64_t lifecycle_only = 0;  // that did nothing to tell of
  std::uint64_t skipped_changed = 0;
  std::vector<std::string> sample_session_ids;
  std::optional<std::string> next_cursor;
  static const record::Table& table();
};

// Writes the missing pages of sessions that ended long ago, by rules.
BackfillSummariesAnswer backfill_summaries(const BackfillSummariesRequest& request,
                                           const Context& context);

}  // namespace orvane::admin
