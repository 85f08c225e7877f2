/*
 * Notes which pages were shown, which ones a search found and which of those were then used. Two
 * maps in memory under one lock decide what counts: one holds back repeated views, the other keeps
 * each caller's last search, against which later use is matched. What counts is handed to the
 * writer as a job after the lock is released. A job that fails with an exception is logged and
 * goes no further.
 */
#include "knowledge/recall_notes.h"

#include "base/error.h"
#include "base/log.h"
#include "store/pages/access.h"
#include "store/search/query_signals.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_server{"orvane_mcp::server"};

// So long a page that was found is taken for the answer when it is read.
constexpr auto search_lifetime = 15min;
constexpr auto counts_again_after = 1min;

}  // namespace

void RecallNotes::write(std::string_view operation, std::string_view failure,
                        std::function<void(db::Connection&)> body) {
  // The job keeps operation and failure as views, so their text has to outlive it; the calls in
  // this class pass literals.
  writing_.run([this, operation, failure, body = std::move(body)] {
    try {
      store_.write_note(operation, body);
    } catch (const std::exception& error) {
      log_server.warn(failure, {{"error", describe(error)}});
    }
  });
}

void RecallNotes::shown(const std::vector<Uuid>& pages, const CallerKey& caller,
                        Clock::time_point now) {
  std::vector<Uuid> counted;
  {
    const std::lock_guard guard(lock_);
    // Dropping old entries lets a page count again and keeps the map small. A repeat doesn't renew
    // the time: views at 0, 59 and 60 seconds count at 0 and 60.
    std::erase_if(counted_,
                  [&](const auto& entry) { return now - entry.second >= counts_again_after; });
    for (const Uuid& page : pages)
      if (counted_.try_emplace({page, caller.actor}, now).second) counted.push_back(page);
  }
  if (counted.empty()) return;
  const auto actor = caller.actor.empty() ? std::nullopt : std::optional(caller.actor);
  write("count_page_access", "access bump failed",
        [counted = std::move(counted), actor](db::Connection& db) {
          page_access::count(db, counted, actor);
        });
}

void RecallNotes::searched(const CallerKey& caller, const Scope& scope, std::string_view query,
                           std::unordered_set<Uuid> pages, Clock::time_point now) {
  // Without a session there is nothing to tie a later use to, and without weight signals aren't
  // wanted. As no search is kept then, used returns early as well.
  if (settings_.query_signal_weight <= 0 || caller.session.empty()) return;
  const std::lock_guard guard(lock_);
  std::erase_if(searches_,
                [&](const auto& entry) { return now - entry.second.at >= search_lifetime; });
  // Replaces the caller's former search, so only pages of the latest one can be matched.
  searches_[caller] = {scope, std::string(query), std::move(pages), now};
}

void RecallNotes::used(const CallerKey& caller, const Viewer& viewer, const Scope& scope,
                       const Uuid& page, bool helped, Clock::time_point now) {
  std::string query;
  {
    const std::lock_guard guard(lock_);
    const auto found = searches_.find(caller);
    if (found == searches_.end()) return;
    const LastSearch& search = found->second;
    // The age is tested here too, because old searches are erased only when somebody searches.
    if (now - search.at >= search_lifetime || search.scope != scope || !search.pages.contains(page))
      return;
    // Copied, because the job runs without the lock, and by then the caller may have searched
    // again.
    query = search.query;
  }
  write("record_query_signal", "query signal failed", [=](db::Connection& db) {
    // The check needs the database, so it is part of the job. A caller who is denied writing
    // leaves no signal, and nobody is told.
    if (access::denial(db, viewer, scope.project, Access::write)) return;
    const OwnerVisibility who{.owner = caller.actor.empty() ? std::nullopt : std::optional(caller.actor)};
    if (helped)
      query_signals::record(db, scope, page, query, sessions::id_for(db, caller.session, who));
    else
      query_signals::forget(db, scope, page, query);
  });
}

}  // namespace orvane::knowledge
