// Lines from the middle of a private key: as `tail` and `sed` show them, in a diff, in a mail, in source code.
#pragma once

#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// All between the marks of a key, if each line there is one of a key: whoever tells how its file begins and how it ends has
// written other words between them.
void find_keys_between_marks(std::string_view text, std::vector<Found>& found);

// Two full lines of base64 or more in a row, with whatever marks an editor, a mail or a program put around them.
// Certificates and public keys stay, if their beginning is there to tell.
void find_lines_of_keys(std::string_view text, std::vector<Found>& found);

// Whether the place lies in a certificate, a public key or a signature.
bool is_in_public_block(std::string_view text, std::size_t place);

}  // namespace orvane::secrets
