// YAML as people write it above their texts, with the values of JSON. Every value reads back as the
// same value and type.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane::yaml {

// Ends with " at line {} column {}".
class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// It would take far more memory than its text. Nothing of it is to be used.
class TooLarge : public Error {
 public:
  using Error::Error;
};

// One document, or null where there is none. Only "true", "false", "null" and numbers are no texts;
// "yes" and 007 are. Refuses repeated keys, and what grows beyond measure through its aliases.
json::Value read(std::string_view text);

// Whole lines, none of which is "---". Texts that another reader could take for something else
// stand in quotes.
std::string write(const json::Value& value);

}  // namespace orvane::yaml
