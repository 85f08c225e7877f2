/*
 * Keeps a budget of events for each source, refilled by the time since its last call up to the
 * burst; an event is admitted if at least one whole event is left.
 */
#include "hooks/rate_limiter.h"

#include <algorithm>

namespace orvane::hooks {

RateLimiter::RateLimiter(double per_second, double burst)
    : per_second_(per_second), burst_(std::max(burst > 0 ? burst : per_second, 1.0)) {}

bool RateLimiter::admits(const std::string& source, Clock::time_point now) {
  // Written as a negation, so that NaN limits nobody either.
  if (!(per_second_ > 0)) return true;
  const std::lock_guard lock(lock_);
  Budget& budget = budgets_.get_or_add(source, {burst_, now});
  const std::chrono::duration<double> passed = now - budget.at;
  budget = {std::min(burst_, budget.events + passed.count() * per_second_), now};
  if (budget.events < 1) return false;
  budget.events -= 1;
  return true;
}

}  // namespace orvane::hooks
