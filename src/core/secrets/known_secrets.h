// Secrets that were taken out of a text. Whoever types one again, or gives it to the next command, says no word about it.
#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// Any number of threads may use one.
class KnownSecrets {
 public:
  // The pattern has taken a part of the text for a secret, perhaps with its name.
  void add(std::string_view text, const Found& found, const SecretPattern& pattern);
  // Wherever one of them stands again, as a word.
  std::vector<Found> find(std::string_view text) const;
  bool is_empty() const;

 private:
  mutable std::mutex lock_;
  std::set<std::string, std::less<>> secrets_;
};

}  // namespace orvane::secrets
