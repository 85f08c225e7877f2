// For tests of editors that change one value of a person's file.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <string_view>

namespace orvane {

// Sets the value, or removes what is there if it is null.
template <class Document, class Case>
void expect_edit(Document& document, const Case& edit) {
  if (edit.value.is_null()) {
    EXPECT_TRUE(document.remove(edit.path));
    EXPECT_FALSE(document.remove(edit.path));
  } else {
    document.set(edit.path, edit.value);
    EXPECT_EQ(*document.find(edit.path), edit.value);
  }
}

// Whether all of `text` but blanks is still there, in its order, with whatever has come between.
inline bool holds_all_of(std::string_view changed, std::string_view text) {
  constexpr std::string_view blanks = " \t\r\n";
  std::size_t next = text.find_first_not_of(blanks);
  for (const char c : changed)
    if (next != text.npos && text[next] == c) next = text.find_first_not_of(blanks, next + 1);
  return next == text.npos;
}

// Makes files as people write them, by chance, the same ones each time.
class Chance {
 public:
  std::size_t below(std::size_t most) { return random_() % most; }
  template <std::size_t count>
  std::string one_of(const char* const (&texts)[count]) {
    return texts[below(count)];
  }

 private:
  std::mt19937 random_{7};
};

}  // namespace orvane
