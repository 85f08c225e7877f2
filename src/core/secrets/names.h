// What the name of a setting, a variable, a member or an option tells of its value.
#pragma once

#include <string_view>

namespace orvane::secrets {

enum class Telling {
  nothing,
  faintly,   // "session", "max_tokens": only a value that looks random is a secret
  a_key,     // tokens and keys: compilers and databases have such things, too, so it must look like one
  password,  // whatever stands there
};

// A name is split into its words: at marks, at a change to capitals, and before digits. "DB_PASSWORD_REPLICA",
// "stripeKey", "SECRET1", "DBPASS" and "forgotPassword" are told apart by these.
Telling told_by(std::string_view name);

// Most names tell nothing. This says so in a moment.
bool may_tell(std::string_view name);

// Whether a variable like "SORT_KEY" holds a key that opens nothing.
bool is_plain_key(std::string_view name);

}  // namespace orvane::secrets
