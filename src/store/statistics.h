// How much the memory holds.
#pragma once

#include <cstdint>

#include "base/record.h"
#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane::statistics {

struct ProjectCounts {
  std::uint64_t pages_latest = 0;
  std::uint64_t pages_all = 0;  // every version
  std::uint64_t sessions = 0;
  std::uint64_t observations = 0;
  std::uint64_t evidence_rows = 0;
  static const record::Table& table();
};

ProjectCounts project_counts(db::Connection& db, const Scope& scope);

}  // namespace orvane::statistics
