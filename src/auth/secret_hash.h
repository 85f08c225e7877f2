// Slow, salted hashes (Argon2id) of secrets that people choose, so that a stolen database does not
// give them away. One takes up to a tenth of a second and 19 MiB of memory.
#pragma once

#include <string>
#include <string_view>

namespace orvane {

// "$argon2id$v=19$m=19456,t=2,p=1$" + salt + "$" + hash
std::string hash_secret(std::string_view secret);
// Throws for a `hash` that is none.
bool verify_secret(std::string_view secret, const std::string& hash);

}  // namespace orvane
