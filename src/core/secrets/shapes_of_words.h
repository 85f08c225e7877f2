// What kind of word one is, by itself. One kind only, so that each can weigh beside every way to tell of a secret.
#pragma once

#include <string_view>

namespace orvane::secrets {

// "hex32", "human" for "walnut6057", "phrase" for "walnut.raccoon.99", "path", "uuid", "word"...
std::string_view shape_of(std::string_view word);

// Kinds that are nobody's secret.
bool is_harmless_shape(std::string_view shape);

}  // namespace orvane::secrets
