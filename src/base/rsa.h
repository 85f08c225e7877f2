// Signatures by which services know an account.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace orvane::rsa {

// The text is no private key for RSA. The message never quotes it.
class KeyError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// RSASSA-PKCS1-v1_5 over SHA-256, "RS256" in tokens. The key is a PEM text in the form PKCS#8.
// Throws std::runtime_error where the signature fails.
std::string sign_sha256(std::string_view private_key, std::string_view text);

}  // namespace orvane::rsa
