// Tokens that begin with what their vendors publish. A new kind is a new row.
#pragma once

#include <string>

namespace orvane::secrets {

// An expression that matches each of them.
std::string forms_of_tokens();

}  // namespace orvane::secrets
