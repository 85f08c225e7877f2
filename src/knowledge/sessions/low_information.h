// Texts that say too little to be worth a model's time.
#pragma once

#include <optional>
#include <string_view>

#include "core/settings/auto_improve.h"

namespace orvane::knowledge {

// Why: "near_empty", "low_entropy" or "repetitive". Nothing for a text that says something.
std::optional<std::string_view> low_information(std::string_view text,
                                                const EntropyFilterConfig& filter);

}  // namespace orvane::knowledge
