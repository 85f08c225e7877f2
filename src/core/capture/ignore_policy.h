// The files whose content a checkout keeps from the memory: `ignore_paths` under [capture] in its
// marker file.
//
// An entry is relative to the marker's directory, or begins with "~/" or "/". The last means a
// place on the machine to some and the marker's directory to others, so it covers both. What it
// names is covered with all that lies below it: "secret" and "secret/**" say the same. "*", "?" and
// "**" are wildcards; "**/*.pem" covers every such file of the checkout, also those that lie in no
// folder.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "core/capture/place_pattern.h"

namespace orvane::capture {

enum class PolicyState {
  inactive,  // nothing is excluded
  active,
  invalid,  // something is, but nobody can tell what
};
const record::Names& names_of(PolicyState);

// An entry that means nothing, or more than one thing. The text says which and why.
class IgnorePathError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class IgnorePolicy {
 public:
  // Of a list that cannot be read, or that only its owner knows.
  explicit IgnorePolicy(PolicyState state) : state_(state) {}
  // `home` may be empty.
  IgnorePolicy(const std::vector<std::string>& entries, std::string_view directory,
               std::string_view home);

  PolicyState state() const { return state_; }
  // Those that the entries mean, from the root on.
  const std::vector<std::string>& places() const { return places_; }
  // Whether the place, or one of the paths that it stands for, is excluded. See PlacePattern.
  bool covers(std::string_view place, std::size_t& steps_left) const;

 private:
  PolicyState state_;
  std::vector<std::string> places_;
  std::vector<PlacePattern> patterns_;
};

}  // namespace orvane::capture
