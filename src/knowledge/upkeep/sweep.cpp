/*
 * Runs one pass of forgetting over a project. `choose` reads the pages once and sorts them into
 * the lists of the report, and the steps after it work through those lists and mark in each entry
 * whether the change was made. Old observations, call tools and ledgers follow, each counted first
 * and then removed. A preview makes the same choice and the same counts but changes nothing. The
 * steps share one moment as "now", and a stop request is looked at between pieces of work, so that
 * a piece once begun is finished.
 */
#include "knowledge/upkeep/sweep.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <set>
#include <span>

#include "base/error.h"
#include "base/log.h"
#include "knowledge/upkeep/compaction.h"
#include "knowledge/upkeep/merging.h"
#include "store/care/pruning.h"
#include "store/clock.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_sweep{"orvane_consolidate::sweep"};

// The first bad setting throws, with a text such as "decay breadth_weight must be a finite number
// greater than or equal to zero". Zero passes: for the three retention settings it means that
// nothing of that kind is pruned.
void check(const DecaySettings& settings) {
  const auto refuse = [](std::string_view name, std::string_view rule) {
    throw std::invalid_argument(
        fmt::format("decay {} must be {}greater than or equal to zero", name, rule));
  };
  // NaN needs the test for finiteness, as it compares false with everything and would pass `< 0`.
  if (!std::isfinite(settings.breadth_weight) || settings.breadth_weight < 0)
    refuse("breadth_weight", "a finite number ");
  if (settings.observation_retention_days < 0) refuse("observation_retention_days", "");
  if (settings.token_call_tool_retention_days < 0) refuse("token_call_tool_retention_days", "");
  if (settings.ledger_retention_months < 0) refuse("ledger_retention_months", "");
}

// Whole centuries make no difference, and nothing overflows.
Micros days_before(Micros now, std::int64_t days) {
  // A million days are 8.64e16 microseconds, well within 64 bits. A negative number counts as 0
  // and gives `now` itself.
  return now - std::clamp<std::int64_t>(days, 0, 1'000'000) * micros_per_day;
}

// Counted from the year 0.
int month_of(Micros time) {
  // `floor` rounds down also before 1970, where a plain cast would round towards 1970 and could
  // give the next day. January 2026 becomes 2026 * 12 + 0 = 24312 and December 2025 becomes 24311,
  // so months can be subtracted across a new year.
  const std::chrono::year_month_day day(std::chrono::floor<std::chrono::days>(
      std::chrono::sys_time<std::chrono::microseconds>(std::chrono::microseconds(time))));
  return static_cast<int>(day.year()) * 12 + static_cast<int>(static_cast<unsigned>(day.month())) -
         1;
}
// Of "log-2026-01.md"; nothing when there is no such month.
std::optional<int> month_of_ledger(const std::string& name) {
  // The name must have exactly this form, since the digits are taken by position: the month from
  // 9, the year from 4. "log-2026-13.md" gives nothing.
  const int month = std::stoi(name.substr(9, 2));
  if (month < 1 || month > 12) return std::nullopt;
  return std::stoi(name.substr(4, 4)) * 12 + month - 1;
}

// The state of a single pass. It keeps references to the settings, the options and the stop token,
// so it must not outlive the call that made it.
class Sweep {
 public:
  Sweep(Wiki& wiki, const Scope& project, const DecaySettings& settings,
        const SweepOptions& options, const std::stop_token& stop)
      : wiki_(wiki), project_(project), settings_(settings), options_(options), stop_(stop) {
    report.dry_run = options.is_preview;
  }

  // `choose` comes first because the page steps live on its lists. The checkpoint stands after all
  // of them, so one sweep makes at most one, and none when no page was changed. The three prune
  // steps run in a preview too, for their counts, and look at `is_preview` themselves.
  void run() {
    choose();
    if (!options_.is_preview) {
      merge_like_pages();
      remove_expired();
      compact();
      evict();
      remove_retired();
      if (has_changed_pages_) wiki_.history().checkpoint("forget-sweep");
    }
    prune_observations();
    prune_call_tools();
    prune_ledgers();
  }

  SweepReport report;

 private:
  void choose();
  void merge_like_pages();
  void remove_expired();
  void compact();
  void evict();
  void remove_retired();
  void prune_observations();
  void prune_call_tools();
  void prune_ledgers();

  // Whatever goes wrong with one of them, the others follow.
  template <class Things, class Change>
  void for_each(Things& things, std::string_view complaint, const Change& change);

  // `has_calendar_` below is initialised from `wiki_`, so `wiki_` has to stay declared before it.
  Wiki& wiki_;
  const Scope project_;
  const DecaySettings& settings_;
  const SweepOptions& options_;
  const std::stop_token& stop_;
  // Taken once, so that expiry, age and every limit in this sweep are measured from the same
  // moment.
  const Micros now_ = now_micros();
  // Else pages with a date and ledgers of a month wait for a later sweep.
  const bool has_calendar_ = clock::look(wiki_.store());

  std::vector<ColdCluster> clusters_;  // as report.merged
  bool has_changed_pages_ = false;
};

// A cluster has no path of its own and goes by that of its survivor. For a `ColdCluster` this
// plain overload wins over the template below.
std::string_view path_of(const ColdCluster& cluster) {
  return cluster.survivor.page.path;
}
std::string_view path_of(const auto& page) {
  return page.path;
}

// The stop request is checked before each thing. A failure is logged with the path and its entry
// keeps the marks it had, so the report shows it as not done.
template <class Things, class Change>
void Sweep::for_each(Things& things, std::string_view complaint, const Change& change) {
  for (auto& thing : things) {
    if (stop_.stop_requested()) return;
    try {
      change(thing);
    } catch (const std::exception& error) {
      log_sweep.warn(complaint, {{"path", path_of(thing)}, {"error", describe(error)}});
    }
  }
}

// --- Pages ---------------------------------------------------------------------------------------

void Sweep::choose() {
  std::vector<ColdPage> cold;
  // Clusters are searched within the same read, so they rest on the same state of the database as
  // the scores.
  wiki_.store().read([&](db::Connection& db) {
    const Readers readers = counted_readers(db, project_, settings_);
    for (pages::Signals& page : pages::signals(db, project_)) {
      ++report.candidates_evaluated;
      // An expired page isn't scored. Without a usable calendar it is passed over altogether:
      // neither listed as expired nor judged cold.
      if (page.is_expired(now_)) {
        if (has_calendar_)
          report.expired.push_back({page.id.text(), page.path, rfc3339(*page.expires_at)});
      } else if (auto found = cold_page(page, readers, settings_, now_)) {
        cold.push_back(*std::move(found));
      }
    }
    if (options_.space)
      clusters_ = cold_clusters(db, project_, cold, *options_.space,
                                {settings_.dedup_min_pts, settings_.dedup_max_eps});
  });
  // Whoever belongs to a cluster is neither compacted nor evicted in this sweep, even if the merge
  // fails later.
  std::set<Uuid> merged;
  for (const ColdCluster& cluster : clusters_) {
    // One entry for each cluster in the same order, which `merge_like_pages` relies on. The
    // reference holds until the next `emplace_back`.
    MergedPages& pages =
        report.merged.emplace_back(MergedPages{.survivor = cluster.survivor.page.path,
                                               .survivor_id = cluster.survivor.page.id.text(),
                                               .eps = cluster.radius});
    merged.insert(cluster.survivor.page.id);
    for (const ColdPage& other : cluster.others) {
      merged.insert(other.page.id);
      pages.merged.push_back(other.page.path);
    }
  }
  for (const auto& [page, score, age_days] : cold) {
    const bool is_pointer = is_merged_away(page);
    // A page that was compacted before stays as it is. One that merely points to the page it was
    // merged into goes on to be evicted, whether or not compaction is on.
    if ((page.compacted_at && !is_pointer) || merged.contains(page.id)) continue;
    // A negative count would turn into a huge one in the unsigned type: -1 into
    // 18446744073709551615.
    const auto access_count =
        static_cast<std::uint64_t>(std::max<std::int64_t>(page.access_count, 0));
    if (settings_.compact_cold_episodic && !is_pointer)
      report.compacted.push_back({page.id.text(), page.path, score, age_days, access_count});
    else
      report.evicted.push_back({page.id.text(), page.path, score, age_days, access_count});
  }
}

void Sweep::merge_like_pages() {
  auto merged = report.merged.begin();
  for_each(clusters_, "forget sweep: cold-cluster dedup batch failed; retrying on next sweep",
           [&](const ColdCluster& cluster) {
             // Advanced before anything can return or throw. Otherwise a cluster that is skipped
             // would shift the entries of all that follow.
             MergedPages& entry = *merged++;
             // The choice was made from an earlier read, so the texts are fetched now. If nothing
             // comes back, the entry stays unapplied.
             const auto pages = wiki_.store().read(
                 [&](db::Connection& db) { return read_cluster(db, project_, cluster); });
             if (!pages) return;
             // The blank line keeps the end of one text from running into the start of the next.
             std::string all;
             for (const PageToMerge& page : *pages) all += page.page.body + "\n\n";
             ParsedPage text = compacted(pages->front().page.frontmatter, all);
             const Wiki::Outcome outcome = wiki_.write_all(
                 knowledge::merge(project_, *pages, merge_by_rules, text.body, text.frontmatter),
                 {});
             // The outcome holds the new versions only when the pages were written. The first of
             // them is reported as the survivor, so the survivor's write must come first.
             const auto* const versions = std::get_if<std::vector<Uuid>>(&outcome);
             if (!versions) return;
             entry.applied = true;
             entry.new_survivor_id = versions->front().text();
             has_changed_pages_ = true;
           });
}

void Sweep::remove_expired() {
  for_each(report.expired, "forget sweep: TTL delete failed; retrying on next sweep",
           [&](ExpiredPage& page) {
             // The version that was chosen goes along, not just the path, which could by now lead
             // to a newer text.
             page.deleted = wiki_.remove({project_, page.path}, {}, Uuid::parse(page.id));
             has_changed_pages_ |= page.deleted;
           });
}

void Sweep::compact() {
  for_each(report.compacted, "forget sweep: compaction failed; retrying on next sweep",
           [&](CompactedPage& entry) {
             // `choose` kept no text, so the page is read again. If its latest version is no
             // longer the chosen one, it is left alone without a warning.
             const auto page = wiki_.store().read(
                 [&](db::Connection& db) { return pages::latest(db, project_, entry.path); });
             if (!page || page->id.text() != entry.id) return;
             ParsedPage text = compacted(page->frontmatter, page->body);
             // The tier is handed on because an episodic page is the kind that fades. `Seen` names
             // the version this text was made from.
             std::vector<GuardedWrite> write;
             // The title may have stood in the text.
             write.push_back({{.scope = project_,
                               .path = entry.path,
                               .body = std::move(text.body),
                               .title = page->title,
                               .frontmatter = std::move(text.frontmatter),
                               .tier = page->tier},
                              pages::Seen{page->id}});
             const Wiki::Outcome outcome = wiki_.write_all(std::move(write), {});
             const auto* const versions = std::get_if<std::vector<Uuid>>(&outcome);
             if (!versions) return;
             entry.compacted = true;
             entry.new_id = versions->front().text();
             has_changed_pages_ = true;
           });
}

void Sweep::evict() {
  // 120 pages go as 50, 50 and 20.
  constexpr std::size_t most_together = 50;
  const auto evict = [&](std::span<EvictedPage> pages) {
    std::vector<pages::Retired> versions;
    // The ids were written by `text()` in `choose`, so parsing them gives a value. `versions[i]`
    // belongs to `pages[i]`, which the marking below needs.
    for (const EvictedPage& page : pages) versions.push_back({*Uuid::parse(page.id), page.path});
    const std::set<Uuid> gone = wiki_.evict(project_, versions);
    for (std::size_t i = 0; i < pages.size(); ++i)
      pages[i].deleted = gone.contains(versions[i].version);
    has_changed_pages_ |= !gone.empty();
  };
  for (std::size_t from = 0; from < report.evicted.size() && !stop_.stop_requested();
       from += most_together) {
    const std::size_t count = std::min(most_together, report.evicted.size() - from);
    // The span points into the report, so marks set through it are set in the report.
    const std::span together(report.evicted.data() + from, count);
    try {
      evict(together);
    } catch (const std::exception&) {  // one of them keeps the others
      // After a failure the batch is tried again page by page, so that only those that fail by
      // themselves remain, each with its own warning.
      for_each(together, "forget sweep: decay eviction failed; retrying on next sweep",
               [&](EvictedPage& page) {
                 evict({&page, 1});
               });
    }
  }
}

void Sweep::remove_retired() {
  // Search and removal get the same limit. What goes here is counted but sets no
  // `has_changed_pages_`, so it doesn't lead to a checkpoint by itself.
  const Micros until = days_before(now_, settings_.hard_delete_after_days);
  const auto retired = wiki_.store().read(
      [&](db::Connection& db) { return pages::retired_until(db, project_, until); });
  for_each(retired, "forget sweep: decay tombstone cleanup failed; retrying on next sweep",
           [&](const pages::Retired& page) {
             report.hard_deleted += wiki_.remove_retired(project_, page, until);
           });
}

// --- Records -------------------------------------------------------------------------------------

void Sweep::prune_observations() {
  const auto batch = static_cast<std::int64_t>(settings_.observation_prune_batch);
  // A batch of 0 has to end here: the loop below would see 0 pruned of 0 and go on for ever.
  if (settings_.observation_retention_days == 0 || batch == 0) return;
  const pruning::OldObservations old{
      project_, days_before(now_, settings_.observation_retention_days), options_.has_model};
  report.observations_prunable =
      wiki_.store().read([&](db::Connection& db) { return pruning::count(db, old); });
  // A session can turn up in several batches but counts once.
  std::set<Uuid> sessions;
  // Starts as if a full batch had been pruned, and goes on until one comes back short. With
  // batches of 4, ten rows take 4, 4 and 2; eight take 4, 4 and 0, and the empty one is counted as
  // a batch too.
  for (std::int64_t pruned = batch;
       !options_.is_preview && pruned == batch && !stop_.stop_requested();) {
    const pruning::Pruned done =
        wiki_.store().write("prune_consolidated_observations",
                            [&](db::Connection& db) { return pruning::prune(db, old, batch); });
    pruned = done.observations;
    report.observations_pruned += pruned;
    ++report.observation_prune_batches;
    sessions.insert(done.sessions.begin(), done.sessions.end());
  }
  report.observation_prune_sessions = sessions.size();
}

void Sweep::prune_call_tools() {
  const auto batch = static_cast<std::int64_t>(settings_.observation_prune_batch);
  // The batch size is the one for observations, so a 0 there switches this off as well.
  if (settings_.token_call_tool_retention_days == 0 || batch == 0) return;
  const Micros before = days_before(now_, settings_.token_call_tool_retention_days);
  report.token_call_tools_prunable = wiki_.store().read(
      [&](db::Connection& db) { return pruning::count_call_tools(db, project_, before); });
  // Each batch is a write of its own, and a stop request is seen between two of them.
  for (std::int64_t pruned = batch;
       !options_.is_preview && pruned == batch && !stop_.stop_requested();) {
    pruned = wiki_.store().write("prune_token_call_tools", [&](db::Connection& db) {
      return pruning::prune_call_tools(db, project_, before, batch);
    });
    report.token_call_tools_pruned += pruned;
    ++report.token_call_tool_prune_batches;
  }
}

// The current and the previous month always stay.
void Sweep::prune_ledgers() {
  if (settings_.ledger_retention_months == 0 || !has_calendar_) return;
  const std::int64_t kept = std::max<std::int64_t>(settings_.ledger_retention_months, 1);
  for (const auto& [name, bytes] : wiki_.ledgers(project_)) {
    const auto month = month_of_ledger(name);
    // With 2 months kept, in March 2026 (24314) the ledger of January (24312) stays and that of
    // December 2025 (24311) goes. A month still to come gives a negative difference and stays.
    if (!month || month_of(now_) - *month <= kept || stop_.stop_requested()) continue;
    ++report.ledgers_prunable;
    report.ledger_bytes_prunable += bytes;
    // Counted before the preview turns back, and whether or not the removal succeeds.
    report.ledger_page_rows_left += wiki_.store().read(
        [&](db::Connection& db) { return pages::latest_id(db, project_, name).has_value(); });
    if (options_.is_preview) continue;
    try {
      // A plain refusal counts neither as pruned nor as undeleted; an exception counts as
      // undeleted.
      if (!wiki_.remove_ledger(project_, name)) continue;
      ++report.ledgers_pruned;
      report.ledger_bytes_pruned += bytes;
    } catch (const std::exception& error) {
      ++report.ledgers_undeleted;
      log_sweep.warn("forget sweep: event ledger delete refused or failed; retrying on next sweep",
                     {{"file", name}, {"error", describe(error)}});
    }
  }
}

}  // namespace

SweepReport sweep(Wiki& wiki, const Scope& project, const DecaySettings& settings,
                  const SweepOptions& options, const std::stop_token& stop) {
  // Must come before the `Sweep` is made, since its construction already looks at the store for
  // the clock.
  check(settings);
  Sweep sweep(wiki, project, settings, options, stop);
  sweep.run();
  // Without the move the report would be copied, because it is a member and not a local variable.
  return std::move(sweep.report);
}

}  // namespace orvane::knowledge
