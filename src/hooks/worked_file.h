// Which file of its checkout a tool has worked on, as far as it may be known.
#pragma once

#include "core/sanitize.h"
#include "hooks/event.h"

namespace orvane::hooks {

// Notes the file, and what operators count of it, in an event that has not been judged before.
void find_worked_file(Event& event, const Sanitizer& sanitizer);

}  // namespace orvane::hooks
