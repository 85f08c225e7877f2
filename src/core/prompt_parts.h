// Whose words stand where in a prompt. Agents and programs put texts there, and people paste what others wrote. Only what was
// surely typed makes rules and habits; it is also what a prompt is about, and the last thing to be cut off.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane {

enum class Voice {
  typed,
  doubtful,  // perhaps pasted: told to agents, and nothing is learned of it
  pasted,    // code, quotations, the output of programs
  program,   // memory, notes of other agents, files, reminders: the person has not seen it
};

struct PromptPart {
  Voice voice;
  std::string_view text;
};
// All of the prompt, in its order: each part is some whole lines, or what a program has put into one.
std::vector<PromptPart> parts_of(std::string_view prompt);

// What is left of it without the voices behind `last`. Of what was typed a sentence counts as a whole or not at all: where
// something is missing in one, it has this sign.
constexpr std::string_view left_out = "\uFFFC";
std::string said_in(std::string_view prompt, Voice last);

// The line that says best what the prompt is about: the first that was typed, where there is one.
std::string headline_of(std::string_view prompt);

// With room for so many bytes, what programs have put there goes first, then what was pasted; what was typed stays as long as
// it has room by itself.
std::string shortened(std::string_view prompt, std::size_t bytes);

// On one line, for lists and for whoever goes on: whole where it is short, else what was typed, and what was pasted only
// where nothing was.
std::string in_short(std::string_view prompt, std::size_t bytes);

}  // namespace orvane
