// Texts for the full-text tables.
#pragma once

#include <string>
#include <string_view>

namespace orvane::fts {

// What the tables for Chinese, Japanese, Korean and Arabic hold of a text (see pages_cjk_fts),
// separated by blanks. In scripts without blanks between words these are single characters and
// pairs of neighbours; Arabic words stand in one of their several spellings. Other words are in the
// ordinary tables.
std::string cjk_index_text(std::string_view text);

}  // namespace orvane::fts
