/*
 * Turns a PEM text into an RSA key and signs with it through OpenSSL. Each call parses the key
 * anew and keeps nothing afterwards; unique_ptr frees the key and the context on every way out,
 * also when something throws.
 */
#include "base/rsa.h"

#include <memory>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::rsa {
namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&::EVP_PKEY_free)>;

Key parse_key(std::string_view pem) {
  // By hand: OpenSSL's reader would ask the terminal for the password of an encrypted key.
  std::string base64;
  // Joins all lines but the BEGIN and END marks, since the base64 is broken over many lines.
  for (const std::string_view line : text::split(pem, '\n'))
    if (const auto content = text::trim(line); !content.starts_with("-----")) base64 += content;
  const auto bytes = digest::from_base64(base64);
  if (!bytes || bytes->empty()) throw KeyError("private_key is not base64 PEM");
  // OpenSSL moves this pointer forward as it reads, so it gets a copy and not the string's own.
  auto* at = reinterpret_cast<const unsigned char*>(bytes->data());
  Key key(::d2i_AutoPrivateKey(nullptr, &at, static_cast<long>(bytes->size())), ::EVP_PKEY_free);
  if (!key || ::EVP_PKEY_get_base_id(key.get()) != EVP_PKEY_RSA)
    throw KeyError("private_key is not a PKCS#8 RSA key");
  return key;
}

}  // namespace

std::string sign_sha256(std::string_view private_key, std::string_view text) {
  const Key key = parse_key(private_key);
  const std::unique_ptr<EVP_MD_CTX, decltype(&::EVP_MD_CTX_free)> context(::EVP_MD_CTX_new(),
                                                                          ::EVP_MD_CTX_free);
  std::string signature(static_cast<std::size_t>(::EVP_PKEY_get_size(key.get())), '\0');
  // Goes in as the room there is and comes out as the length used. A key of 2048 bits needs 256
  // bytes.
  std::size_t size = signature.size();
  if (!context ||
      ::EVP_DigestSignInit(context.get(), nullptr, ::EVP_sha256(), nullptr, key.get()) != 1 ||
      ::EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                       reinterpret_cast<const unsigned char*>(text.data()), text.size()) != 1)
    throw std::runtime_error("signing failed");
  signature.resize(size);
  return signature;
}

}  // namespace orvane::rsa
