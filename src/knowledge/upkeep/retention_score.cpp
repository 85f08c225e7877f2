/*
 * Scores episodic pages by how much they still matter and picks out those below the cold
 * threshold. A score is the salience faded by age, plus a share for reads that fades on its own
 * from the last access. Pinned and expired pages are not offered as cold.
 */
#include "knowledge/upkeep/retention_score.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/page_metadata.h"

namespace orvane::knowledge {

bool is_pinned(const pages::Signals& page) {
  return page.pinned || orvane::is_pinned(page.frontmatter);
}

// A half-life of 30 days gives about 0.0231 a day; without one, lambda is the rate.
double fading_per_day(const DecaySettings& settings) {
  const std::optional<double> half_life = settings.half_life_days.episodic;
  return half_life ? std::numbers::ln2 / *half_life : settings.lambda;
}

double days_between(Micros from, Micros to) {
  return std::max(0.0, static_cast<double>(to - from) / static_cast<double>(micros_per_day));
}

bool is_merged_away(const pages::Signals& page) {
  return page.compacted_at && json::find(page.frontmatter, "merged_into");
}

// Moves from `page` only when it is cold.
std::optional<ColdPage> cold_page(pages::Signals& page, const Readers& readers,
                                  const DecaySettings& settings, Micros now) {
  if (page.tier != Tier::episodic || is_pinned(page)) return {};

  const double age = days_between(page.updated_at, now);
  double score =
      page.salience.value_or(settings.salience_default) * std::exp(-fading_per_day(settings) * age);

  if (page.last_accessed_at) {
    const auto found = readers.find(page.id);
    // The first reader earns no bonus: three readers count as two others, a factor of 1 + weight *
    // 1.10.
    const double others = found == readers.end() ? 0 : std::max<double>(0, found->second - 1);
    score += settings.sigma * std::log1p(page.access_count) *
             std::exp(-settings.mu * days_between(*page.last_accessed_at, now)) *
             (1 + settings.breadth_weight * std::log1p(others));
  }
  // Written this way round so that a score that is not a number never makes a page cold.
  if (!(score < settings.cold_threshold)) return {};
  return ColdPage{std::move(page), score, age};
}

// With a weight of zero the factor is 1 whoever read, so the query is spared.
Readers counted_readers(db::Connection& db, const Scope& scope, const DecaySettings& settings) {
  return settings.breadth_weight == 0 ? Readers() : pages::readers(db, scope);
}

std::vector<ColdPage> cold_pages(db::Connection& db, const Scope& scope,
                                 const DecaySettings& settings, Micros now) {
  const Readers readers = counted_readers(db, scope, settings);
  std::vector<ColdPage> cold;
  for (pages::Signals& page : pages::signals(db, scope)) {
    if (page.is_expired(now)) continue;
    if (auto found = cold_page(page, readers, settings, now)) cold.push_back(std::move(*found));
  }
  return cold;
}

}  // namespace orvane::knowledge
