#include "core/secrets/known_secrets.h"

#include <re2/re2.h>

#include "core/secrets/characters.h"
#include "core/secrets/judges.h"
#include "core/secrets/names.h"
#include "core/secrets/random_words.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

// What stands behind a name that tells it, or in a place for passwords. What only looks random may be anything's name.
bool is_sure(std::string_view found, std::string_view label, const SecretPattern& pattern) {
  if (label == "password") return pattern.finder() != find_random_words;
  if (label == "token") return pattern.judge() != tells_random;
  if (label == "env_secret" || label == "auth_header") {
    const Telling telling = told_by(found.substr(0, found.find_first_of("=:")));
    return telling == Telling::password || telling == Telling::a_key;
  }
  return label == "url_credentials" || label == "bearer_token" || label == "login";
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

// Many a test's password is the name of its user and its database, too.
bool names_something(std::string_view text, std::string_view word) {
  static const RE2 name(R"((?i)(?:user|login|owner|db|database|schema|host)(?:_?name)?\\*["']?[ \t]*[=:][ \t]*\\*["']?$|://$)");
  constexpr std::size_t longest_name = 40;
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + word.size())) {
    const std::size_t from = at - std::min(at, longest_name);
    if (RE2::PartialMatch(text.substr(from, at - from), name)) return true;
  }
  return false;
}

}  // namespace

void KnownSecrets::add(std::string_view text, const Found& found, const SecretPattern& pattern) {
  constexpr std::size_t most = 50;  // each is looked for in the whole text
  const std::string_view taken = text.substr(found.begin, found.end - found.begin);
  if (!is_sure(taken, found.label, pattern)) return;
  const std::string_view secret = value_in(taken);
  constexpr std::size_t nearby = 2000;
  const std::size_t from = found.begin - std::min(found.begin, nearby);
  if (!is_unmistakable(secret) || names_something(text.substr(from, found.end + nearby - from), secret)) return;
  const std::lock_guard guard(lock_);
  if (secrets_.size() < most) secrets_.emplace(secret);
}

std::vector<Found> KnownSecrets::find(std::string_view text) const {
  const auto is_in_word = [&](std::size_t place) { return place < text.size() && kind_of(text[place]) != other; };
  std::vector<Found> all;
  const std::lock_guard guard(lock_);
  for (const std::string& secret : secrets_)
    for (std::size_t at = text.find(secret); at != text.npos; at = text.find(secret, at + secret.size()))
      if (!(at > 0 && is_in_word(at - 1)) && !is_in_word(at + secret.size())) all.push_back({at, at + secret.size()});
  return all;
}

bool KnownSecrets::is_empty() const {
  const std::lock_guard guard(lock_);
  return secrets_.empty();
}

}  // namespace orvane::secrets
