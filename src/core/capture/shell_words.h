// The characters of a word in a shell command.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::capture {

bool has_any(std::string_view text, std::string_view characters);

// Wildcards and braces in quotes are ordinary characters, unless the word is read as a command again. Until
// that is known, others stand for them.
char quoted(char c);
std::string quoted(std::string text);
std::string as_text(std::string word);

// All that a word stands for: "a.{h,c}" is two texts.
void add_texts_of(const std::string& word, std::vector<std::string>& texts);

// Where the choice of characters ends that `text` begins with, as in "a-z]" or "![:digit:]_]". No
// such place when there is none.
std::size_t end_of_choice(std::string_view text);

}  // namespace orvane::capture
