// What fades. A page that tells what happened (tier episodic) is worth less with each day on which
// nobody changes or reads it, and is cold once its score lies below the threshold. Pages that hold
// knowledge don't fade, nor do pinned ones.
#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "base/sqlite.h"
#include "core/settings/retention.h"
#include "store/pages/listing.h"

namespace orvane::knowledge {

struct ColdPage {
  pages::Signals page;
  double score;
  double age_days;  // since its last change
};

// By page. Without entries no page gains from being read by several people.
using Readers = std::unordered_map<Uuid, std::int64_t>;

// By its file too, which people may edit.
bool is_pinned(const pages::Signals& page);

// How fast such a page loses its worth, by exp(-fading * days).
double fading_per_day(const DecaySettings& settings);

// 0 where the clock was wrong.
double days_between(Micros from, Micros to);

// Of a page that went into another one, only the way there is left.
bool is_merged_away(const pages::Signals& page);

// Takes the page only when it is cold.
std::optional<ColdPage> cold_page(pages::Signals& page, const Readers& readers,
                                  const DecaySettings& settings, Micros now);

// Of the project, in the database's order. Expired pages are left out: they go anyway.
std::vector<ColdPage> cold_pages(db::Connection& db, const Scope& scope,
                                 const DecaySettings& settings, Micros now);
// What `cold_page` needs of them.
Readers counted_readers(db::Connection& db, const Scope& scope, const DecaySettings& settings);

}  // namespace orvane::knowledge
