/*
 * Rebuilds from the store which agents work in which project, so that a restart doesn't lose it.
 * The fallback project is found or made first, as ActiveProjects needs it to be built. Then the
 * sessions of the last week are entered, and last the most recently active project is seeded, if
 * there was one within the lifetime.
 */
#include "cli/serve/active_projects.h"

#include "base/log.h"
#include "store/projects/lookup.h"
#include "store/projects/workspaces.h"
#include "store/sessions/listing.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};
constexpr Micros week = 7 * micros_per_day;

}  // namespace

std::unique_ptr<ActiveProjects> find_active_projects(Store& store, const AutoScopeSettings& settings,
                                                     std::string_view workspace,
                                                     std::string_view project) {
  // ActiveProjects is handed this as well as its first result, so the names are copied into it.
  // The store is held by reference and must outlive whatever keeps the function.
  const auto find_fallback = [&store, workspace = std::string(workspace), project = std::string(project)] {
    return store.write("make_default_project", [&](db::Connection& db) {
      const Uuid id = workspaces::get_or_create(db, workspace);
      return Scope{id, projects::get_or_create(db, id, {.name = project}, store.new_projects())};
    });
  };
  auto active = std::make_unique<ActiveProjects>(settings, find_fallback(), find_fallback);
  log_serve.info("active-project isolation mode", {{"mode", record::name(settings.mode)},
                                                   {"session_ttl_secs", settings.session_ttl_secs},
                                                   {"max_entries", settings.max_entries}});

  const Micros now = now_micros();
  const Micros since = now - active->lifetime().count() * micros_per_second;
  // Both answers come from one read. The age is in whole seconds: a session last seen 90.5 s ago
  // is entered with 90.
  const auto latest = store.read([&](db::Connection& db) {
    for (const sessions::AtWork& session :
         sessions::at_work(db, now - week, settings.max_entries))
      active->had_begun(session.session, session.owner.value_or(""), session.scope,
                        std::chrono::seconds((now - session.last_at) / micros_per_second));
    return projects::last_active(db, since);
  });
  if (latest) {
    active->seed(latest->scope);
    log_serve.info("seeded active-project fallback from the last recorded activity",
                   {{"workspace", latest->workspace_name}, {"project", latest->name}});
  }
  return active;
}

}  // namespace orvane::cli
