#include "admin/status.h"

#include "consolidate/session_worker.h"
#include "llm/chains.h"

namespace orvane::admin {

const record::Table& StatusAnswer::table() {
  static const auto table = record::Table::of<StatusAnswer>("StatusResponse", {
      record::required<&StatusAnswer::version>("version"),
      record::required<&StatusAnswer::data_dir>("data_dir"),
      record::required<&StatusAnswer::bind>("bind"),
      record::required<&StatusAnswer::db_path>("db_path"),
      record::required<&StatusAnswer::counts>("counts"),
      record::required<&StatusAnswer::storage>("storage"),
      record::optional<&StatusAnswer::ingest>("ingest"),
      record::required<&StatusAnswer::providers>("providers"),
      record::required<&StatusAnswer::write_queue>("write_queue"),
      record::defaulted<&StatusAnswer::wiki_history>("wiki_history"),
      record::defaulted<&StatusAnswer::consolidation>("consolidation"),
  });
  return table;
}

StatusAnswer status(const Context& context) {
  const Config& config = context.config;
  StatusAnswer answer{.version = ORVANE_VERSION,
                      .data_dir = config.data_dir.string(),
                      .bind = config.bind,
                      .db_path = context.store.path().string(),
                      .ingest = context.ingest ? std::optional(context.ingest->report()) : std::nullopt,
                      .providers = context.models ? context.models->health() : llm::HealthReport{},
                      .write_queue = {context.store.write_queue(), Store::most_queued_writes},
                      .wiki_history = context.wiki.history().health().report()};
  context.store.read([&](db::Connection& db) {
    answer.counts = statistics::all_counts(db);
    answer.storage = statistics::storage(db, config.data_dir);
    answer.consolidation = consolidation_queue::report(db);
  });
  if (context.session_worker) context.session_worker->add_pause(answer.consolidation);
  return answer;
}

}  // namespace orvane::admin
