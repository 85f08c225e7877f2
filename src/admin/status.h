// GET /admin/status
#pragma once

#include <vector>

#include "admin/operation.h"
#include "llm/provider_health.h"
#include "store/learning/proposals.h"
#include "store/learning/model_work.h"
#include "store/sessions/consolidation_queue.h"
#include "store/statistics.h"
#include "wiki/migration_archive.h"

namespace orvane::admin {

struct WikiFormat {
  bool okf_migrated = false;  // otherwise its pages had their form from the beginning

  static const record::Table& table();
};

struct StatusAnswer {
  std::string version;
  std::string data_dir;
  std::string bind;
  std::string db_path;
  statistics::Counts counts;
  statistics::Derived derived;
  statistics::Storage storage;
  llm::HealthReport providers;
  std::optional<IngestReport> ingest;
  std::vector<std::uint64_t> write_queue;  // how many writes wait, and how many may
  WikiFormat wiki_format;
  consolidation_queue::Report consolidation;
  std::vector<model_work::Waiting> model_work;  // that has failed and waits
  wiki::HistoryHealth::Report wiki_history;
  std::optional<std::string> database_damage;
  std::uint64_t unread_wiki_files = 0;
  std::vector<wiki::HistoryHealth::LeftOut> wiki_faults;  // files that are not what their pages say
  std::vector<PendingProposals> pending_writes;
  std::optional<std::string> changed_settings;  // the file, which says something else since the server started
  std::optional<backup::Receipt> migration_archive;  // from before the last migration

  static const record::Table& table();
};

// What an operator looks at first.
StatusAnswer status(const Context& context);
StatusAnswer status_of(const Services& services);

}  // namespace orvane::admin
