// How whoever changes something takes what others send.
#pragma once

#include "base/record.h"

namespace orvane::record {

// As from JSON, and a member that no field has is refused, at any depth: "dryRun" in place of "dry_run" must not do what
// was only to be tried. It goes with the other values of Source, but needn't be known wherever there are records.
inline constexpr Source exact{3};

}  // namespace orvane::record
