// What a person excludes, or a place where something is known to lie.
#pragma once

#include <string>
#include <string_view>

namespace orvane::capture {

class PlacePattern {
 public:
  // For the place and everything below it.
  explicit PlacePattern(std::string place);

  // Whether a path can be meant by both, the pattern and a place that may have wildcards itself.
  //
  // Comparing two texts with wildcards takes steps in proportion to the product of their lengths.
  // They are taken off `steps_left`; once that is used up, the answer is yes.
  bool meets(std::string_view place, std::size_t& steps_left) const;

 private:
  std::string beginning_;      // up to the first wildcard
  std::string longest_piece_;  // of text behind it
  std::u32string symbols_;     // the last two are for what lies below
  bool is_of_files_;           // "*.pem"
};

// Whether "key.txt" is meant by "*.txt".
bool name_matches(std::string_view name, std::string_view name_with_wildcards);

}  // namespace orvane::capture
