// One page for one thing, of which several sessions tell.
#pragma once

#include <string>
#include <string_view>

namespace orvane::knowledge {

// The text with all that another one says beyond it, each paragraph and item in the section of the
// same name. Nothing goes, and nothing stands there twice.
std::string with_additions(std::string_view text, std::string_view other);

}  // namespace orvane::knowledge
