// Slow, salted hashes (Argon2id) of secrets that people choose, so that a stolen database does not
// give them away. One takes up to a tenth of a second and 19 MiB of memory, so only two are
// computed at once.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace orvane {

// Whoever tries passwords by the thousand must not keep all others waiting: so many of them may
// wait, and no more.
enum class AskedBy { strangers, the_known };
inline constexpr int most_waiting_strangers = 32;

class HashesBusy : public std::runtime_error {
 public:
  HashesBusy() : std::runtime_error("kdf saturated") {}
};

// "$argon2id$v=19$m=19456,t=2,p=1$" + salt + "$" + hash
std::string hash_secret(std::string_view secret, AskedBy by = AskedBy::the_known);
// Throws for a `hash` that is none.
bool verify_secret(std::string_view secret, const std::string& hash,
                   AskedBy by = AskedBy::the_known);
// Takes as long and fails: for names that nobody has, so that the time of the answer does not tell
// it.
void verify_nobodys_secret(std::string_view secret, AskedBy by = AskedBy::the_known);

}  // namespace orvane
