#include "core/secrets/known_secrets.h"

#include "core/secrets/characters.h"
#include "core/secrets/names.h"
#include "core/secrets/random_words.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

// What only looks random, or is called a key, may be anything's name.
bool is_sure(std::string_view found, const SecretPattern& pattern, std::string_view label) {
  if (label == "password") return pattern.finder() != find_random_words;
  if (label == "url_credentials") return true;
  return (label == "env_secret" || label == "auth_header") && told_by(found.substr(0, found.find_first_of("=:"))) == Telling::password;
}

// Behind the name of a setting, or between the user and the server of an address.
std::string_view value_in(std::string_view found) {
  if (const std::size_t address = found.find("://"); address != found.npos) {
    found = found.substr(address + 3);
    found = found.substr(0, found.rfind('@'));
  }
  found = found.substr(0, found.find_last_not_of("\"'`\\;,.!?") + 1);
  return found.substr(found.find_last_of(" \t\n=:\"'`\\") + 1);  // npos + 1 is 0
}

}  // namespace

void KnownSecrets::add(std::string_view found, const SecretPattern& pattern, std::string_view label) {
  constexpr std::size_t most = 50;  // each is looked for in the whole text
  if (secrets_.size() >= most || !is_sure(found, pattern, label)) return;
  if (const std::string_view secret = value_in(found); is_unmistakable(secret)) secrets_.emplace(secret);
}

std::vector<Found> KnownSecrets::find(std::string_view text) const {
  const auto is_in_word = [&](std::size_t place) { return place < text.size() && kind_of(text[place]) != other; };
  std::vector<Found> all;
  for (const std::string& secret : secrets_)
    for (std::size_t at = text.find(secret); at != text.npos; at = text.find(secret, at + secret.size()))
      if (!(at > 0 && is_in_word(at - 1)) && !is_in_word(at + secret.size())) all.push_back({at, at + secret.size()});
  return all;
}

}  // namespace orvane::secrets
