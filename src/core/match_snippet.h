// What a search shows of a page: the words that it found, marked, and some text around them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane {

// A word of a search as it is compared with those of pages: by its first five letters, so that
// "deploying" finds "deployed". It holds for most languages, which bend their words at the end. In
// 700 searches among 2,200 texts it was as good as taking off the endings of English.
struct SearchWord {
  explicit SearchWord(std::string_view word);  // in lower case

  std::string text;
  std::string whole;
  bool is_beginning;  // names with digits and the shortest words have to match as a whole
};

// Stand around each match in a snippet.
constexpr char match_begin = '\x1E';
constexpr char match_end = '\x1F';

// The part of the text where most of the words stand, on one line. Empty if none is there.
std::string match_snippet(std::string_view text, const std::vector<SearchWord>& words);

// For pages and agents: <mark> around the matches, everything else escaped.
std::string snippet_html(std::string_view snippet);

// Back from there to what people read on a terminal.
std::string snippet_text(std::string html, std::string_view before_match,
                         std::string_view after_match);

}  // namespace orvane
