/*
 * Fills an empty or missing database from the wiki's files. The run function takes the memory
 * lock, refuses a database that already has rows in it, and hands over to rebuild, which opens the
 * store and then the wiki on top of it. A second thread shows progress while the files are read.
 * Afterwards the faults are sorted: one from the database fails the command and removes the new
 * database, while the others are only told. The counts shown at the end are read from the finished
 * database.
 */
#include "cli/commands/reindex.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <thread>

#include "base/error.h"
#include "base/log.h"
#include "cli/commands/memory_lock.h"
#include "cli/line/progress.h"
#include "core/data_directory.h"
#include "store/clock.h"
#include "store/projects/projects.h"
#include "store/store.h"
#include "wiki/lost_projects.h"
#include "wiki/reconciliation.h"
#include "wiki/restoring.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr log::Target log_reindex{"orvane_cli::commands::reindex"};

// There are no options, but Command::of needs a type to fill.
struct ReindexArgs {};

// "pages=12, links=3"; empty for a database in which there is nothing.
std::string counts_of(db::Connection& db) {
  std::string counts;
  // A table name cannot be bound as an SQL parameter, so it is put into the text. That is fine
  // only as long as the names come from this fixed list.
  for (const char* table : {"workspaces", "projects", "pages", "links", "page_embeddings",
                            "sessions", "observations", "handoffs", "users", "audit_log"}) {
    const auto count = db.value<std::int64_t>(fmt::format("SELECT COUNT(*) FROM {}", table));
    // Tables without rows are left out, so an empty result means that all of these are empty. With
    // 12 pages, 3 links and nothing else the text is "pages=12, links=3".
    if (count > 0) counts += fmt::format("{}{}={}", counts.empty() ? "" : ", ", table, count);
  }
  return counts;
}

// What the rebuilt database holds. Here closed is the number of projects with restricted access,
// which are also among the projects.
struct Indexed {
  std::int64_t pages = 0, projects = 0, workspaces = 0, closed = 0;
};
Indexed look(db::Connection& db) {
  return {db.value<std::int64_t>("SELECT COUNT(*) FROM pages WHERE is_latest = 1"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM projects"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM workspaces"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM projects WHERE access_mode = 'restricted'")};
}

// Tells how many files are still to be read, as long as it lives.
std::jthread show_progress(const Wiki& wiki, const Localizer& localizer) {
  // The thread keeps a reference to the wiki, so the wiki must outlive the returned jthread; the
  // localizer is copied. Destroying the jthread asks it to stop and waits for it.
  return std::jthread([&wiki, localizer](const std::stop_token& stop) {
    Progress progress;
    // A request to stop is seen after the current sleep, so the end is held up by about 50 ms at
    // most.
    for (; !stop.stop_requested(); std::this_thread::sleep_for(50ms))
      if (const std::size_t left = wiki.unread_files(); left > 0 && progress.is_due())
        progress.show(localizer.text("cli-reindex-left", {{"files", left}}));
  });
}

using Faults = std::map<std::string, std::string>;  // by path

// Some files are not what their writers meant. But where the database fails, pages are missing.
void check_stored(const Faults& faults) {
  // Faults are plain text, and this prefix alone marks those of the database. If its wording
  // changed where the faults are made, missing pages would pass as mere oddities of files.
  const auto is_of_database = [](const auto& fault) {
    return fault.second.starts_with("sqlite: ");
  };
  // The map is ordered by path, so this is the database fault with the lowest path. If 2 of 5
  // faults are of the database, the message says 2 and quotes the first of them.
  const auto first = std::ranges::find_if(faults, is_of_database);
  if (first == faults.end()) return;
  throw std::runtime_error(fmt::format("{} pages could not be stored: {}",
                                       std::ranges::count_if(faults, is_of_database),
                                       first->second));
}

// Throws when the store or wiki cannot be opened or pages could not be stored; run then clears
// away what was begun.
std::pair<Indexed, Faults> rebuild(const Invocation& invocation) {
  const Config& config = invocation.config;
  const Localizer& localizer = invocation.localizer;
  Store store = in_context(localizer.text("cli-reindex-opening-store-for-reindex"), [&] {
    return Store(config.data_dir,
                 config.auth.new_projects_restricted ? AccessMode::restricted : AccessMode::open);
  });
  clock::look(store);
  // Store, sanitizer and chain are declared before the wiki that is given them, so they are
  // destroyed after it.
  const Sanitizer sanitizer(config.sanitize.extra_patterns, config.sanitize.allowlist);
  AdmissionChain no_webhooks({},
                             sanitizer);  // they are asked about what is written, and nothing is
  Wiki wiki = in_context(localizer.text("cli-reindex-opening-wiki"),
                         [&] { return Wiki(config.data_dir, store, sanitizer, no_webhooks); });
  return in_context(localizer.text("cli-reindex-rebuilding-index-from-wiki"), [&] {
    {
      // The inner block ends the progress thread before the faults are gathered. It is declared
      // after the wiki, so it is also gone before the wiki when something throws.
      const std::jthread progress = show_progress(wiki, localizer);
      wiki::take_in_lost_projects(wiki);
      wiki::Reconciliation(wiki, false).run();
    }
    Faults faults = wiki.files().faults({});
    // Has to come before the counts: they would otherwise be reported as a success though pages
    // are missing.
    check_stored(faults);
    return std::pair(store.read(look), std::move(faults));
  });
}

void tell_faults(const Faults& faults, const Invocation& invocation) {
  // With 13 faults, ten are told one by one and a last note gives the count 3.
  constexpr std::size_t most = 10;
  std::size_t told = 0;
  for (const auto& [path, fault] : faults) {
    if (++told > most) break;
    invocation.note("cli-reindex-fault", {{"path", path}, {"fault", fault}});
  }
  if (faults.size() > most)
    invocation.note("cli-reindex-more-faults", {{"count", faults.size() - most}});
}

int run(const ReindexArgs&, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  // Held until this function returns, so the removal after a failure is covered as well.
  const FileLock lock = lock_memory(invocation, "reindex");
  // Comes before the database is looked at, so the check below judges the state that this leaves.
  backup::finish_restoring(data_dir);
  // Looked at before the store is opened, which may give it a new form.
  const fs::path database = data_dir / data_directory::database / "memory.sqlite";
  // Without a schema version there is nothing to count. The database is opened for reading only,
  // and the connection is closed again before rebuild opens the store.
  if (inspect_schema_version(data_dir)) {
    db::Connection db(database, db::Connection::Mode::read_only);
    if (const std::string counts = counts_of(db); !counts.empty())
      throw std::runtime_error(invocation.localizer.text(
          "cli-reindex-not-empty", {{"value0", counts}, {"value1", display_path(database)}}));
  }
  std::pair<Indexed, Faults> result;
  // The refusal above stands outside of this block on purpose: the handler deletes the database,
  // and must be reached only when the check found no rows in it.
  try {
    // When this throws, unwinding has destroyed the store and the wiki before the handler removes
    // their files.
    result = rebuild(invocation);
  } catch (...) {
    // There was nothing in it, and half of it would be in the way of the next try.
    for (const char* ending : {"", "-wal", "-shm"}) fs::remove(database.native() + ending);
    throw;
  }
  const auto& [indexed, faults] = result;
  log_reindex.info("reindex complete", {{"workspaces", indexed.workspaces},
                                        {"projects", indexed.projects},
                                        {"pages", indexed.pages}});
  invocation.say("cli-reindex-reindexed",
                 {{"value0", indexed.pages},
                  {"value1", indexed.projects},
                  {"value2", indexed.workspaces},
                  {"value3", display_path(data_dir / data_directory::wiki)}});
  tell_faults(faults, invocation);
  invocation.note("cli-reindex-lost", {{"closed", indexed.closed}});
  // Faults in single files do not change the exit code; they have only been noted.
  return 0;
}

}  // namespace

Command reindex_command() {
  return Command::of<ReindexArgs>("reindex", run);
}

}  // namespace orvane::cli
