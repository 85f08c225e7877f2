// Things of which nobody needs two: whoever takes to yarn has left pnpm.
#pragma once

#include <optional>
#include <string>

#include "core/topic_words.h"

namespace orvane {

// Equal for the topics of "use vim keys" and "use emacs keys". Nothing for one without such a
// thing.
std::optional<std::string> choice_of(const WordSet& topic);

}  // namespace orvane
