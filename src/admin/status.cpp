/*
 * Puts the status together in status_of: first from the configuration and the running services,
 * then from the database through read_database, and last with the pause that the session worker
 * adds to the consolidation report. Services that may be absent are tested before use, and their
 * fields then stay empty or at their defaults. A damaged database does not fail the request; the
 * answer goes out with what was read before the damage showed.
 */
#include "admin/status.h"

#include "knowledge/meaning.h"
#include "knowledge/sessions/worker.h"
#include "llm/chains.h"

namespace orvane::admin {

const record::Table& WikiFormat::table() {
  // A function's static is built once, at the first call, even when several threads arrive
  // together; later calls give the same table.
  static const auto table = record::Table::of<WikiFormat>(
      "WikiFormatStatus", {
                              record::defaulted<&WikiFormat::okf_migrated>("okf_migrated"),
                          });
  return table;
}

const record::Table& StatusAnswer::table() {
  static const auto table = record::Table::of<StatusAnswer>(
      "StatusResponse", {
                            record::required<&StatusAnswer::version>("version"),
                            record::required<&StatusAnswer::data_dir>("data_dir"),
                            record::required<&StatusAnswer::bind>("bind"),
                            record::required<&StatusAnswer::db_path>("db_path"),
                            record::required<&StatusAnswer::counts>("counts"),
                            record::defaulted<&StatusAnswer::derived>("derived"),
                            record::defaulted<&StatusAnswer::storage>("storage"),
                            record::defaulted<&StatusAnswer::providers>("providers"),
                            record::optional<&StatusAnswer::ingest>("ingest"),
                            record::defaulted<&StatusAnswer::write_queue>("write_queue"),
                            record::defaulted<&StatusAnswer::wiki_format>("wiki_format"),
                            record::defaulted<&StatusAnswer::consolidation>("consolidation"),
                            record::defaulted<&StatusAnswer::model_work>("model_work"),
                            record::defaulted<&StatusAnswer::wiki_history>("wiki_history"),
                            record::optional<&StatusAnswer::database_damage>("database_damage").left_out(),
                            record::defaulted<&StatusAnswer::unread_wiki_files>("unread_wiki_files"),
                            record::defaulted<&StatusAnswer::wiki_faults>("wiki_faults"),
                            record::defaulted<&StatusAnswer::pending_writes>("pending_writes"),
                            record::optional<&StatusAnswer::changed_settings>("changed_settings").left_out(),
                            record::optional<&StatusAnswer::migration_archive>("migration_archive").left_out(),
                        });
  return table;
}

namespace {

// A damaged database gives what it still can, and says so itself.
void read_database(StatusAnswer& answer, const Services& context) {
  try {
    // The fields are filled one after another, so the order decides what survives damage: if
    // storage() throws, `counts` is kept, while `storage` and the four after it stay at their
    // defaults.
    context.store.read([&](db::Connection& db) {
      answer.counts = statistics::all_counts(db);
      answer.storage = statistics::storage(db, context.config.data_dir);
      answer.wiki_format.okf_migrated = statistics::was_wiki_migrated(db);
      answer.consolidation = consolidation_queue::report(db);
      answer.model_work = model_work::waiting(db, now_micros());
      answer.pending_writes = proposals::pending(db);
    });
    // Inside the same try and after the read, so damage found above skips this too and leaves
    // `derived` at its default. Without a meaning service the index is asked with nullopt in place
    // of a space.
    if (context.index)
      answer.derived =
          context.index->latest(context.meaning ? context.meaning->space() : std::nullopt);
  } catch (const StoreError& error) {
    // Damage alone is swallowed here; a StoreError of another kind goes on to the caller.
    if (error.kind() != StoreError::Kind::damaged) throw;
  }
  // Reached whether or not the reads threw, and after them, so that damage noted on the way is not
  // missed.
  answer.database_damage = context.store.damage();
}

}  // namespace

StatusAnswer status(const Context& context) {
  return status_of(context);
}

StatusAnswer status_of(const Services& context) {
  const Config& config = context.config;
  // Designated initializers must keep the order in which StatusAnswer declares its fields. Those
  // not named here start at their defaults and are filled below.
  StatusAnswer answer{
      .version = ORVANE_VERSION,
      .data_dir = config.data_dir.string(),
      .bind = config.bind,
      .db_path = context.store.path().string(),
      .providers = context.models ? context.models->health() : llm::HealthReport{},
      .ingest = context.ingest ? std::optional(context.ingest->report()) : std::nullopt,
      .write_queue = {context.store.write_queue(), Store::most_queued_writes},
      .wiki_history = context.wiki.history().health().report(),
      .unread_wiki_files = context.wiki.unread_files()};
  for (const auto& [path, fault] : context.wiki.files().faults(""))
    answer.wiki_faults.push_back({path, fault});
  answer.migration_archive = backup::receipt(config.data_dir);
  if (config.has_changed()) answer.changed_settings = config.file.string();
  read_database(answer, context);
  // Has to follow read_database, which assigns `consolidation` as a whole and would wipe out a
  // pause added earlier.
  if (context.session_worker) context.session_worker->add_pause(answer.consolidation);
  return answer;
}

}  // namespace orvane::admin
