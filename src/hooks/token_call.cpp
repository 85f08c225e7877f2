/*
 * Maps the records of token use to named fields and does the arithmetic on their counts. Each
 * table is built on the first call of its function, once even if several threads arrive together,
 * and the same one is returned from then on. Its entries are member pointers, not values, so one
 * table serves all objects of its type.
 */
#include "hooks/token_call.h"

#include <algorithm>

#include "core/token.h"

namespace orvane::hooks {

using record::defaulted;
using record::optional;
using record::required;

bool is_call_id(std::string_view id) { return is_token(id, 128, "-.:_"); }

const record::Table& TokenTool::table() {
  using T = TokenTool;
  static const auto table = record::Table::of<T>("TokenToolRef", {
      required<&T::id>("id"),
      required<&T::name>("name"),
      required<&T::relation>("relation"),
      optional<&T::is_error>("is_error"),
  });
  return table;
}

const record::Table& TokenCallContext::table() {
  using C = TokenCallContext;
  static const auto table = record::Table::of<C>("TokenCallContext", {
      optional<&C::turn_id>("turn_id"),
      optional<&C::response_id>("response_id"),
      optional<&C::recorded_at>("recorded_at"),
      defaulted<&C::tools>("tools"),
  });
  return table;
}

// Adds the four counts as disjoint: a cached token that is also in input_tokens would count twice.
std::uint64_t TokenCounts::sum() const {
  return input_tokens + output_tokens + cache_write_tokens + cache_read_tokens;
}

// Takes the larger value count by count, so repeating a report changes nothing. The sum can exceed
// both: 10, 5, 0, 0 raised to 8, 7, 0, 3 gives 10, 7, 0, 3, which is 20 against 15 and 18.
void TokenCounts::raise_to(const TokenCounts& other) {
  for (const auto count : all_token_counts) this->*count = std::max(this->*count, other.*count);
}

const record::Table& TokenCall::table() {
  using C = TokenCall;
  static const auto table = record::Table::of<C>("TokenCall", {
      required<&C::call_id>("call_id").alias("callId"),
      required<&C::input_tokens>("input_tokens"),
      required<&C::output_tokens>("output_tokens"),
      required<&C::cache_write_tokens>("cache_write_tokens"),
      required<&C::cache_read_tokens>("cache_read_tokens"),
      optional<&C::model>("model"),
      optional<&C::context>("context").left_out(),
  });
  return table;
}

const record::Table& TokenTotal::table() {
  using T = TokenTotal;
  static const auto table = record::Table::of<T>("TokenTotal", {
      defaulted<&T::input_tokens>("input_tokens"),
      defaulted<&T::output_tokens>("output_tokens"),
      defaulted<&T::cache_write_tokens>("cache_write_tokens"),
      defaulted<&T::cache_read_tokens>("cache_read_tokens"),
      optional<&T::model>("model"),
  });
  return table;
}

}  // namespace orvane::hooks
