// A text as it sounds: phrases are found in it as whole words, in any letter case, with accents or without, and across any
// punctuation.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace orvane {

class SpokenText {
 public:
  explicit SpokenText(std::string_view text);

  // A phrase in small letters without accents, with one blank between its words.
  bool has(std::string_view phrase) const;
  bool begins_with(std::string_view phrase) const;
  template <class Phrases>
  bool has_any(const Phrases& phrases) const {
    for (const std::string_view phrase : phrases)
      if (has(phrase)) return true;
    return false;
  }
  std::size_t word_count() const { return count_; }
  // The words with one blank between them: equal for texts that sound the same.
  std::string_view words() const;

 private:
  std::string form_ = " ";  // each word has a blank behind it
  std::size_t count_ = 0;
};

}  // namespace orvane
