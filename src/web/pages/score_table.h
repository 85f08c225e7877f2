// Why a search puts a page where it does, for people who look into it.
#pragma once

#include "store/search/page_search.h"
#include "web/frame/visit.h"

namespace orvane::web {

// For web/templates/score.html. `position` counts from 1.
json::Object score_table(const Visit& visit, const PageHit& hit, std::size_t position);
// "fts 1.2 ms · vector 0.4 ms", of the sources that were asked.
std::string search_times(const PageResults& results, std::optional<double> rerank_ms);

}  // namespace orvane::web
