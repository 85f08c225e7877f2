/*
 * Lists the fields of a query's answer for the record code, each by its outward name and a pointer
 * to the member that holds it. Every table is built on the first call and then handed out by
 * reference; the language makes sure that this happens once, even with several threads.
 */
#include "mcp/query_answer.h"

namespace orvane::mcp {

const record::Table& RawHit::table() {
  // Renaming a member breaks the build here, while the quoted name that others rely on stays as it
  // is.
  static const auto table =
      record::Table::of<RawHit>("RawHit", {
                                              record::required<&RawHit::id>("id"),
                                              record::required<&RawHit::kind>("kind"),
                                              record::required<&RawHit::title>("title"),
                                              record::required<&RawHit::snippet>("snippet"),
                                              record::required<&RawHit::rank>("rank"),
                                              record::required<&RawHit::created_at>("created_at"),
                                          });
  return table;
}

const record::Table& Answer::table() {
  static const auto table =
      record::Table::of<Answer>("Answer", {
                                              record::required<&Answer::text>("text"),
                                              record::required<&Answer::citations>("citations"),
                                          });
  return table;
}

const record::Table& QueryAnswer::table() {
  using A = QueryAnswer;
  // `hits` alone is required and not marked left_out(); the other fields are optional or
  // defaulted. A member added to the struct needs an entry here too, since the table knows only
  // what it lists.
  static const auto table = record::Table::of<A>(
      "QueryAnswer",
      {
          record::required<&A::hits>("hits"),
          record::optional<&A::hint>("hint").left_out(),
          record::optional<&A::answer>("answer").left_out(),
          record::optional<&A::answer_unavailable>("answer_unavailable").left_out(),
          record::optional<&A::relevance_filter_unavailable>("relevance_filter_unavailable")
              .left_out(),
          record::optional<&A::answer_context>("answer_context").left_out(),
          record::defaulted<&A::raw_hits>("raw_hits").left_out(),
          record::defaulted<&A::global_hits>("global_hits").left_out(),
          record::defaulted<&A::global_scope_hits>("global_scope_hits").left_out(),
          record::optional<&A::streams_active>("streams_active").left_out(),
          record::optional<&A::timings>("timings").left_out(),
      });
  return table;
}

}  // namespace orvane::mcp
