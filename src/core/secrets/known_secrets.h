// Secrets that were taken out of a text. Whoever types one again, or gives it to the next command, says no word about it.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

class KnownSecrets {
 public:
  // `found` is what the pattern has taken for a secret, perhaps with its name.
  void add(std::string_view found, const SecretPattern& pattern, std::string_view label);
  // Wherever one of them stands again, as a word.
  std::vector<Found> find(std::string_view text) const;

 private:
  std::set<std::string, std::less<>> secrets_;
};

}  // namespace orvane::secrets
