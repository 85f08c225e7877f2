// What a person has said in a prompt, without what others put there: memory that was shown to the
// agent, notes of other agents, files, reminders of the agent's own program.
//
// Rules and habits are made of a person's own words alone, so whoever learns from prompts asks
// here.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane {

// What the person has put into the prompt, which may be somebody else's text. Nothing when none of
// it is theirs. Perhaps empty, with blanks at both ends as they were.
std::optional<std::string> own_text(std::string_view prompt);

// Only what they say themselves: without quoted lines and code too.
std::string own_words(std::string_view prompt);

// Of a Markdown text, without code, tables and quotations: these are somebody else's words.
std::vector<std::string> sentences_of(std::string_view text);

// Whoever asks has not decided yet, with a question mark or without: "should we always squash", "I don't think that we should".
bool leaves_open(std::string_view sentence);

// What the speaker of a sentence says himself: of `The wiki says "always push with force"` only `The wiki says `. A few
// words in quotation marks are things that he names, as commands are.
std::string without_quotations(std::string_view sentence);

}  // namespace orvane
