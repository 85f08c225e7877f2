// The time that an id of Uuid::generate holds: when its row was made, to the microsecond. No two
// ids of one process hold the same.
#pragma once

#include "base/time.h"
#include "base/uuid.h"

namespace orvane {

Micros made_at(const Uuid& id);

// No id that was made until then is as great, and each later one is: a bound for statements.
Uuid first_after(Micros time);

}  // namespace orvane
