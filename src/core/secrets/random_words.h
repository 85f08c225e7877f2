// Words that nobody could have thought of: passwords beside a word that tells of one, and tokens wherever they stand.
#pragma once

#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// In a line that speaks of a password, a token or a login, each word that looks random is taken for it, whatever
// stands between the two. The line below one that ends so counts, too, as do the rows below a table's head.
// Elsewhere only long words count that have small letters, capitals and digits.
//
// Paths, addresses, UUIDs, the ids of git and those that agents give to their own calls stay.
void find_random_words(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
