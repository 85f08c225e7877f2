// What the forms of a word have in common: "delete", "deletes" and "deleting", "sessão" and "sessões". No word of any language,
// only good to be compared.
#pragma once

#include <string>
#include <string_view>

#include "core/word_set.h"

namespace orvane {

std::string stem_of(std::string_view word);
WordSet stems_of(const WordSet& words);

}  // namespace orvane
