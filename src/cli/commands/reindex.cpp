#include "cli/commands/reindex.h"

#include <array>
#include <fmt/format.h>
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

using namespace std::chrono_literals;

constexpr log::Target log_reindex{"orvane_cli::commands::reindex"};

struct ReindexArgs {};

// "pages=12, links=3"; empty for a database in which there is nothing.
std::string counts_of(db::Connection& db) {
  std::string counts;
  for (const char* table : {"workspaces", "projects", "pages", "links", "page_embeddings", "sessions", "observations",
                            "handoffs", "users", "audit_log"}) {
    const auto count = db.value<std::int64_t>(fmt::format("SELECT COUNT(*) FROM {}", table));
    if (count > 0) counts += fmt::format("{}{}={}", counts.empty() ? "" : ", ", table, count);
  }
  return counts;
}

struct Indexed {
  std::int64_t pages, projects, workspaces, closed;
};
Indexed look(db::Connection& db) {
  return {db.value<std::int64_t>("SELECT COUNT(*) FROM pages WHERE is_latest = 1"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM projects"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM workspaces"),
          db.value<std::int64_t>("SELECT COUNT(*) FROM projects WHERE access_mode = 'restricted'")};
}

// Tells how many files are still to be read, as long as it lives.
std::jthread show_progress(const Wiki& wiki, const Localizer& localizer) {
  return std::jthread([&wiki, localizer](const std::stop_token& stop) {
    Progress progress;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(50ms))
      if (const std::size_t left = wiki.unread_files(); left > 0 && progress.is_due())
        progress.show(localizer.text("cli-reindex-left", {{"files", left}}));
  });
}

int run(const ReindexArgs&, Invocation& invocation) {
  const Config& config = invocation.config;
  const Localizer& localizer = invocation.localizer;
  const FileLock lock = lock_memory(invocation, "reindex");
  backup::finish_restoring(config.data_dir);
  // Before the store is opened, which may give the database a new form.
  const std::filesystem::path database = config.data_dir / data_directory::database / "memory.sqlite";
  if (inspect_schema_version(config.data_dir)) {
    db::Connection db(database, db::Connection::Mode::read_only);
    if (const std::string counts = counts_of(db); !counts.empty())
      throw std::runtime_error(
          localizer.text("cli-reindex-not-empty", {{"value0", counts}, {"value1", display_path(database)}}));
  }
  Store store = in_context(localizer.text("cli-reindex-opening-store-for-reindex"), [&] {
    return Store(config.data_dir, config.auth.new_projects_restricted ? AccessMode::restricted : AccessMode::open);
  });
  clock::look(store);

  const Sanitizer sanitizer(config.sanitize.extra_patterns, config.sanitize.allowlist);
  AdmissionChain no_webhooks({}, sanitizer);  // they are asked about what is written, and nothing is
  Wiki wiki = in_context(localizer.text("cli-reindex-opening-wiki"),
                         [&] { return Wiki(config.data_dir, store, sanitizer, no_webhooks); });
  in_context(localizer.text("cli-reindex-rebuilding-index-from-wiki"), [&] {
    const std::jthread progress = show_progress(wiki, localizer);
    wiki::take_in_lost_projects(wiki);
    wiki::Reconciliation(wiki, false).run();
  });

  const Indexed indexed = store.read(look);
  log_reindex.info("reindex complete", {{"workspaces", indexed.workspaces},
                                        {"projects", indexed.projects},
                                        {"pages", indexed.pages}});
  invocation.say("cli-reindex-reindexed", {{"value0", indexed.pages},
                                           {"value1", indexed.projects},
                                           {"value2", indexed.workspaces},
                                           {"value3", display_path(wiki.files().root())}});
  for (const auto& [path, fault] : wiki.files().faults({}))
    invocation.note("cli-reindex-fault", {{"path", path}, {"fault", fault}});
  invocation.note("cli-reindex-lost", {{"closed", indexed.closed}});
  return 0;
}

}  // namespace

Command reindex_command() { return Command::of<ReindexArgs>("reindex", run); }

}  // namespace orvane::cli
