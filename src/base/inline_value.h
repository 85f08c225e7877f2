// Lists and tables in one text, as variables of the environment hold them:
//
//   [read, "write, too"]     {provider = openai, headers = ["X-Team: a"]}
#pragma once

#include <optional>
#include <string_view>

#include "base/json.h"

namespace orvane {

// Every value within is a text; so is the whole one when the text is no list or table, but quoted
// or a plain word. Nothing when the text is not written by these rules.
std::optional<json::Value> parse_inline_value(std::string_view text);

}  // namespace orvane
