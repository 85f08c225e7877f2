// GET /admin/status
#pragma once

#include <vector>

#include "admin/operation.h"
#include "llm/provider_health.h"
#include "store/consolidation_queue.h"
#include "store/statistics.h"

namespace orvane::admin {

struct StatusAnswer {
  std::string version;
  std::string data_dir;
  std::string bind;
  std::string db_path;
  statistics::Counts counts;
  statistics::Storage storage;
  std::optional<IngestReport> ingest;
  llm::HealthReport providers;
  std::vector<std::uint64_t> write_queue;  // how many writes wait, and how many may

  wiki::HistoryHealth::Report wiki_history;
  consolidation_queue::Report consolidation;

  static const record::Table& table();
};

// What an operator looks at first.
StatusAnswer status(const Context& context);

}  // namespace orvane::admin
