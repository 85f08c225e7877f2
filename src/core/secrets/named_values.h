// Secrets whose names stand beside them: `name = value`, in whatever language or format.
#pragma once

#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// A value belongs to the line of its name. Only where that line ends behind a colon, the next one is looked at, and
// only a whole line that looks like a secret counts.
void find_named_values(std::string_view text, std::vector<Found>& found);

// What Kubernetes keeps as a `Secret`, whatever its names are.
void find_values_of_kubernetes(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
