// GET /admin/checkpoints
#pragma once

#include <vector>

#include "admin/operation.h"

namespace orvane::admin {

struct CheckpointsQuery {
  std::uint64_t limit = 20;
  static const record::Table& table();
};

// A commit in the wiki's history, from which pages can be restored.
struct Checkpoint {
  std::string oid;
  std::string short_oid;
  std::int64_t time = 0;  // in seconds since the Unix epoch
  std::string summary;

  static const record::Table& table();
};

// The newest first.
std::vector<Checkpoint> checkpoints(const CheckpointsQuery& query, const Context& context);

}  // namespace orvane::admin
