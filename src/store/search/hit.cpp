/*
 * Turns search results and page previews into the records that are given out as JSON. Each `of`
 * copies the fields and makes HTML of the snippet; each `table` ties the members to their JSON
 * names. What `rank` means depends on the source: a rounded search rank for a PageHit, the time of
 * the last update for a preview.
 */
#include "store/search/hit.h"

#include <cmath>

#include "core/match_snippet.h"

namespace orvane {

using record::defaulted;
using record::optional;
using record::required;

namespace {

// Agents pay for each digit, and none beyond these tells hits apart.
double short_rank(double rank) {
  // Keeps six decimals: 0.123456789 becomes 123456.789, is rounded to 123457 and ends as 0.123457.
  return std::round(rank * 1e6) / 1e6;
}

}  // namespace

SearchHit SearchHit::of(const PageHit& hit) {
  return {.id = hit.id.text(),
          .path = hit.path,
          .title = hit.title,
          .snippet = snippet_html(hit.snippet),
          .rank = short_rank(hit.rank),
          .superseded = !hit.is_latest || hit.is_replaced,
          .trust_class = hit.trust};
}

// Listed pages have no search rank, so the time of their update stands in: a later page has the
// higher number. The two kinds of rank can't be compared with each other.
SearchHit SearchHit::of(const pages::Preview& page) {
  return {.id = page.id.text(),
          .path = page.path,
          .title = page.title,
          .snippet = snippet_html(page.snippet),
          .rank = static_cast<double>(page.updated_at),
          .trust_class = page.trust};
}

const record::Table& SearchHit::table() {
  using H = SearchHit;
  // Built at the first call and kept, so the reference that is returned stays valid.
  static const auto table = record::Table::of<H>("SearchHit", {
      required<&H::id>("id"),
      required<&H::path>("path"),
      required<&H::title>("title"),
      required<&H::snippet>("snippet"),
      required<&H::rank>("rank"),
      defaulted<&H::superseded>("superseded").left_out(),
      defaulted<&H::pinned>("pinned").left_out(),
      required<&H::trust_class>("trust_class"),
      optional<&H::score_details>("score_details").left_out(),
      optional<&H::workspace>("workspace").left_out(),
      optional<&H::project>("project").left_out(),
      optional<&H::scope>("scope").left_out(),
  });
  return table;
}

GlobalHit GlobalHit::of(const pages::Preview& page) {
  // Filled by position, so the order must follow the fields in the header. Most of them are
  // strings, and two that were swapped would still compile.
  return {page.workspace, page.project, page.path, page.title, snippet_html(page.snippet),
          static_cast<double>(page.updated_at), page.trust};
}

const record::Table& GlobalHit::table() {
  using H = GlobalHit;
  static const auto table = record::Table::of<H>("GlobalHit", {
      required<&H::workspace_name>("workspace_name"),
      required<&H::project_name>("project_name"),
      required<&H::path>("path"),
      required<&H::title>("title"),
      required<&H::snippet>("snippet"),
      required<&H::rank>("rank"),
      required<&H::trust_class>("trust_class"),
  });
  return table;
}

}  // namespace orvane
