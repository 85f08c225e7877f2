/*
 * Measures the database's file, shrinks it and clears out what deleted texts leave behind.
 * Compacting rewrites the file in one go on the connection it is given, while the purge of words
 * goes through the store as many short writes. Both look the search indexes up in the schema.
 * Removing ledger versions only deletes rows, so the file keeps its size until it is compacted.
 */
#include "store/space.h"

#include <fmt/format.h>
#include <set>
#include <tuple>
#include <vector>

namespace orvane::space {

std::uint64_t database_bytes(db::Connection& db) {
  return db.value<std::uint64_t>("PRAGMA page_size") * db.value<std::uint64_t>("PRAGMA page_count");
}

namespace {

// Matches the virtual tables alone: FTS5 creates its helper tables with a plain CREATE TABLE.
std::vector<std::string> search_indexes(db::Connection& db) {
  return db.all<std::string>("SELECT name FROM sqlite_schema WHERE type = 'table'"
                             " AND sql LIKE 'CREATE VIRTUAL TABLE%fts5%'"
                             " ORDER BY name");
}

}  // namespace

void forget_deleted_words(Store& store) {
  constexpr int pages_at_once = 500;
  for (const std::string& index : store.read(search_indexes)) {
    // The first step brings all parts of the index together, those after it go on with that.
    const auto merge = [&](int pages) {
      return store.write("forget_deleted_words", [&](db::Connection& db) {
        // The insert itself counts as one change even when nothing is left to merge. Only a
        // difference of two or more shows progress, and without this test the loop below would not
        // end.
        const auto before = db.value<std::int64_t>("SELECT total_changes()");
        db.run(fmt::format("INSERT INTO {0}({0}, rank) VALUES ('merge', ?1)", index), pages);
        return db.value<std::int64_t>("SELECT total_changes()") - before >= 2;
      });
    };
    for (bool goes_on = merge(-pages_at_once); goes_on;) goes_on = merge(pages_at_once);
  }
  store.write_outside_transaction("empty_log",
                                  [](db::Connection& db) { db.script("PRAGMA wal_checkpoint(TRUNCATE)"); });
}

void compact(db::Connection& db) {
  for (const std::string& index : search_indexes(db))
    db.script(fmt::format("INSERT INTO {0}({0}) VALUES ('rebuild')", index));
  // After the rebuild, so that pages freed by the old indexes go too. In WAL mode the file itself
  // shrinks only at the checkpoint.
  db.script("VACUUM");
  db.script("PRAGMA wal_checkpoint(TRUNCATE)");
}

LedgerVersions remove_ledger_versions(db::Connection& db, bool with_latest,
                                      const std::function<bool(std::string_view)>& is_ledger) {
  LedgerVersions found;
  std::set<std::tuple<Uuid, std::string>> paths;
  std::vector<Uuid> versions;
  // Those that were retired can still come back.
  for (const db::Row& row :
       db.query("SELECT id, project_id, path, is_latest, length(CAST(body AS BLOB)),"
                " substr(body, 1, 8192)"
                " FROM pages WHERE (path = 'log.md' OR path GLOB "
                "'log-[0-9][0-9][0-9][0-9]-[0-9][0-9].md')"
                " AND (is_latest = 0 AND superseded_at IS NULL OR is_latest = 1 AND ?1)",
                with_latest)) {
    if (!is_ledger(row.get<std::string_view>(5))) continue;
    versions.push_back(row.get<Uuid>(0));
    paths.emplace(row.get<Uuid>(1), row.get<std::string>(2));
    found.latest += row.get<bool>(3);
    found.bytes += row.get<std::uint64_t>(4);
  }
  // Deletes only after the query has ended, so that it never walks over rows that are vanishing.
  for (const Uuid& version : versions) db.run("DELETE FROM pages WHERE id = ?1", version);
  found.paths = paths.size();
  found.versions = versions.size();
  return found;
}

}  // namespace orvane::space
