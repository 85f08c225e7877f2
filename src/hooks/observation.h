// What is kept of an event: texts without secrets, as long as they are worth reading again.
#pragma once

#include "core/sanitize.h"
#include "core/settings.h"
#include "hooks/event.h"
#include "store/sessions/observations.h"

namespace orvane::hooks {

// The caller adds the session, its project and the time. How the texts are read back:
// core/observation_text.h.
observations::NewObservation observation_of(const Event& event, const Config& config,
                                            const Sanitizer& sanitizer);

}  // namespace orvane::hooks
