// What is kept of an event: texts without secrets, as long as they are worth reading again.
#pragma once

#include "core/sanitize.h"
#include "core/settings.h"
#include "hooks/event.h"
#include "store/observations.h"

namespace orvane::hooks {

// The caller adds the session, its project and the time.
//
// The body of a tool call begins with a line each for its family, its id and its outcome, and "---"
// parts them from the text. Readers tell failed calls by the line "outcome: error" before it, and
// the tools of a session by the titles.
observations::NewObservation observation_of(const Event& event, const Config& config,
                                            const Sanitizer& sanitizer);

}  // namespace orvane::hooks
