// What must never enter a profile: topics and phrases. The configuration names some for all
// profiles, and in each profile people keep a list of their own, the page
// profile/_do_not_record.md.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/topic_words.h"

namespace orvane {

class ProfileExclusions {
 public:
  explicit ProfileExclusions(const std::vector<std::string>& phrases = {});

  // Whether this is the list, as people may write its path.
  static bool is_list(std::string_view path);
  // The items of the list, whatever marks them; headings, code and comments are none.
  void add_list(std::string_view markdown);

  // Whether a phrase stands in the statement or in the words that it is made from, or is about the
  // same.
  bool cover(std::string_view statement, std::string_view quote, std::string_view topic_key) const;

 private:
  struct Phrase {
    std::string words;
    WordSet topic;
  };
  void add(std::string_view phrase);

  std::vector<Phrase> phrases_;
};

}  // namespace orvane
