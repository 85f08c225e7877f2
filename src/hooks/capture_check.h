// The hook beside the agent decides by the rules of the checkout what of a tool call is recorded,
// and says so in the payload. The server doesn't know those rules, but it does know what all of
// them hold back: that is held back here too, whatever the payload says.
#pragma once

#include "hooks/event.h"

namespace orvane::hooks {

// Returns whether anything of the event may be kept. It may lose what the tool was given and gave
// back.
bool check_capture(Event& event);

}  // namespace orvane::hooks
