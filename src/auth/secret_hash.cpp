#include "auth/secret_hash.h"

#include <argon2.h>
#include <array>
#include <cstdint>
#include <stdexcept>

#include "base/digest.h"

namespace orvane {
namespace {

constexpr std::uint32_t passes = 2, kibibytes = 19 * 1024, lanes = 1;
constexpr std::size_t hash_bytes = 32;

[[noreturn]] void fail(int code) {
  throw std::runtime_error(std::string("password hash: ") + argon2_error_message(code));
}

}  // namespace

std::string hash_secret(std::string_view secret) {
  std::array<std::uint8_t, 16> salt;
  digest::fill_random(salt);
  std::array<char, 128> text;
  const int failure =
      argon2id_hash_encoded(passes, kibibytes, lanes, secret.data(), secret.size(), salt.data(),
                            salt.size(), hash_bytes, text.data(), text.size());
  if (failure != ARGON2_OK) fail(failure);
  return text.data();
}

bool verify_secret(std::string_view secret, const std::string& hash) {
  const int outcome = argon2id_verify(hash.c_str(), secret.data(), secret.size());
  if (outcome != ARGON2_OK && outcome != ARGON2_VERIFY_MISMATCH) fail(outcome);
  return outcome == ARGON2_OK;
}

}  // namespace orvane
