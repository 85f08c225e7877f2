// What is left of a page that nobody has read for long: a few sentences, and the words that can't
// be said in another way. No model is asked. The whole text stays in the page's history.
#pragma once

#include <string_view>

#include "wiki/frontmatter.h"

namespace orvane::knowledge {

ParsedPage compacted(const json::Value& frontmatter, std::string_view body);

}  // namespace orvane::knowledge
