// What shows only when sessions are laid side by side: a workflow that comes back, a pitfall that
// more than one of them met.
#pragma once

#include "knowledge/reviews/session_review.h"

namespace orvane::knowledge {

// Reads the pages of the project's newest ended sessions, as many as the schedule's settings say.
// Where there are too few of them no model is asked: see ReviewReport::has_asked. Throws what the
// model throws.
ReviewReport review_experience(const Reviewing& reviewing, const Scope& scope);

}  // namespace orvane::knowledge
