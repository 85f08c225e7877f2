// The sentences of a text, and whether their speaker stands by them. Whose text it is: core/prompt_parts.h.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane {

// Of a Markdown text, without code, tables and quotations: these are somebody else's words.
std::vector<std::string> sentences_of(std::string_view text);

// Whoever asks has not decided yet, with a question mark or without: "should we always squash", "I don't think that we should".
bool leaves_open(std::string_view sentence);

// What the speaker of a sentence says himself: of `The wiki says "always push with force"` only `The wiki says `. A few
// words in quotation marks are things that he names, as commands are.
std::string without_quotations(std::string_view sentence);

}  // namespace orvane
