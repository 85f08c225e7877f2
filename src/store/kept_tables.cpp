/*
 * Keeps a second SQLite file in step with a fixed list of tables. `watch` puts triggers on the
 * writing connection that raise a flag in `kept_news`; `save` reads the flag, writes a complete
 * new file, renames it over the old one and lowers the flag. `take_over` goes the other way, from
 * that file into a new database. The flag lives in the connection's temporary schema, so `save`
 * needs the connection on which `watch` has run.
 */
#include "store/kept_tables.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/log.h"
#include "base/terminal.h"
#include "core/data_directory.h"
#include "store/errors.h"

namespace orvane {
namespace {

constexpr log::Target log_kept{"orvane_store::kept_tables"};

// Rows are taken over in this order, with workspaces ahead of the projects that belong to them.
// The names go into SQL unquoted and have to be plain identifiers.
constexpr std::string_view tables[] = {
    "workspaces",      "users",         "projects",        "api_credentials", "api_credential_pepper_state",
    "project_grants",  "workspace_grants", "visitors",     "root_owner",      "project_traces",
    "purged_sessions", "purged_scopes", "sessions_kept_out", "endings",      "checkout_settings",
    "wiki_moves"};  // purges that are not in the wiki's history yet

// A table that doesn't exist gives an empty list, not an error; `take_over` relies on it for a
// copy that lacks a table.
std::vector<std::string> columns(db::Connection& db, std::string_view schema, std::string_view table) {
  return db.all<std::string>("SELECT name FROM pragma_table_info(?1, ?2)", table, schema);
}

// That somebody used a key or a page is no news.
bool is_time_of_use(std::string_view column) { return column == "last_used_at" || column == "last_seen_at"; }

}  // namespace

// Two steps up: for `x/db/file` the copy lies in `x`, so it outlives the loss of the whole folder
// `db`.
KeptTables::KeptTables(const std::filesystem::path& database)
    : file_(database.parent_path().parent_path() / data_directory::kept_tables) {}

void KeptTables::take_over(db::Connection& empty) const {
  std::error_code unknown;
  if (!std::filesystem::exists(std::filesystem::symlink_status(file_, unknown))) return;
  try {
    empty.run("ATTACH ?1 AS kept", file_.string());
    // One transaction for all tables, so a copy that breaks off halfway leaves none of its rows
    // behind.
    empty.transaction("BEGIN IMMEDIATE", [&] {
      for (const std::string_view table : tables) {
        std::vector<std::string> both = columns(empty, "main", table);
        const std::vector<std::string> kept = columns(empty, "kept", table);
        // Leaves the columns that both sides have, since the copy may come from another schema.
        // With id, name, a here and id, name, b there, only id and name are copied; a gets its
        // default.
        std::erase_if(both, [&](const std::string& name) { return std::ranges::count(kept, name) == 0; });
        // Without a common column the statement would have an empty list of columns, which is no
        // valid SQL.
        if (!both.empty())
          empty.script(fmt::format("INSERT OR REPLACE INTO main.{0} ({1}) SELECT {1} FROM kept.{0}", table,
                                   fmt::join(both, ", ")));
      }
    });
    empty.script("DETACH kept");
  } catch (const db::Error& error) {
    throw StoreError(StoreError::Kind::io,
                     fmt::format("the database is new, and {}, which has the accounts, keys and closed projects of the "
                                 "former one, can't be read ({}). Bring a backup back with `orvane restore`, or remove "
                                 "that file to begin without them",
                                 display_path(file_), error.what()));
  }
  log_kept.info("took over accounts, rights and what was purged from before", {{"file", file_.string()}});
}

// The note begins at 1, so the first `save` afterwards writes a copy even if nothing changes: the
// one on disk may lack what an earlier process did last. Temporary triggers fire for this
// connection only and vanish with it.
void KeptTables::watch(db::Connection& writer) const {
  // SQLite's own hook for updates is silent about tables without row ids. As a row, the note is taken back with a
  // transaction that fails.
  writer.script("CREATE TEMP TABLE kept_news (is_new INTEGER); INSERT INTO kept_news VALUES (1)");
  for (const std::string_view table : tables) {
    std::vector<std::string> watched = columns(writer, "main", table);
    std::erase_if(watched, is_time_of_use);
    // The first six letters name the trigger, as "UPDATE OF id, name" gives "UPDATE". An update
    // that sets only times of use names none of the watched columns and raises no flag.
    for (const std::string& event :
         {std::string("INSERT"), std::string("DELETE"), fmt::format("UPDATE OF {}", fmt::join(watched, ", "))})
      writer.script(fmt::format("CREATE TEMP TRIGGER kept_{0}_{1} AFTER {2} ON main.{0}"
                                " BEGIN UPDATE kept_news SET is_new = 1 WHERE is_new = 0; END",
                                table, event.substr(0, 6), event));
  }
}

void KeptTables::save(db::Connection& writer) {
  if (!writer.value<bool>("SELECT is_new FROM temp.kept_news")) return;
  const std::filesystem::path next = file_.string() + ".next";
  bool is_attached = false;
  try {
    // An attempt that failed may have left its file, and CREATE TABLE would stumble over the
    // tables in it.
    std::filesystem::remove(next);
    // Created before SQLite opens it, so that the file is private from its first byte.
    files::create_private_file(next);
    writer.run("ATTACH ?1 AS kept", next.string());
    is_attached = true;
    // A journal would be of no use, as a file that fails is thrown away. The content must be on
    // disk, though, before the rename makes it the copy.
    writer.script("PRAGMA kept.journal_mode = OFF; PRAGMA kept.synchronous = FULL");
    // One transaction gives all tables as they were at the same moment. CREATE TABLE AS brings
    // columns and rows without keys or constraints, which is enough for `take_over`.
    writer.transaction("BEGIN", [&] {
      for (const std::string_view table : tables)
        writer.script(fmt::format("CREATE TABLE kept.{0} AS SELECT * FROM main.{0}", table));
    });
    writer.script("DETACH kept");
    is_attached = false;
    // Replaces the old copy in one step, so there is a complete one at each moment; flushing the
    // folder then makes the rename itself last.
    std::filesystem::rename(next, file_);
    files::Directory(file_.parent_path()).flush();
    // Lowered only at the end: whatever throws before leaves the flag up, and the next call writes
    // again.
    writer.script("UPDATE temp.kept_news SET is_new = 0");
    has_failed_ = false;
  } catch (const std::exception& error) {
    // The name `kept` would otherwise stay taken, and the ATTACH of each later attempt would fail.
    if (is_attached) writer.script("DETACH kept");
    // Only the first of several failures in a row is logged; a success sets this back.
    if (!std::exchange(has_failed_, true))
      log_kept.warn("accounts, rights and what was purged could not be copied beside the database; that is tried again",
                    {{"file", file_.string()}, {"error", error.what()}});
  }
}

}  // namespace orvane
