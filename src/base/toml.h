// Reads TOML. Messages never quote the text: it may hold secrets.
#pragma once

#include <stdexcept>
#include <string_view>

#include "base/json.h"

namespace orvane::toml {

// The text is no TOML. The message ends with " at line {} column {}".
class ParseError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Tables become objects in the order of the text; dates and times become texts.
json::Object parse(std::string_view text);

}  // namespace orvane::toml
