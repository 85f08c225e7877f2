// Where each token looks at the others.
#pragma once

#include <limits>

#include "llm/local/matrix.h"

namespace orvane::local {

constexpr std::size_t everywhere = std::numeric_limits<std::size_t>::max();

// Each row of `input` holds a token's query, key and value side by side, each cut into `heads`
// parts of equal length. A row of `out` becomes the mean of the values, weighed by how well their
// keys fit the token's query. Tokens further away than `reach` are not looked at.
void attend(const Rows& input, std::size_t heads, std::size_t reach, Rows& out);

}  // namespace orvane::local
