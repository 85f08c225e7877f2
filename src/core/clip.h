// Texts for agents that are cut where they get long, and say so.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

namespace orvane {

// The first characters, and behind them how many more there are: "[body truncated; 12 chars
// omitted]" for a `what` of "body". The note comes on top of the limit.
std::string clip(std::string_view text, std::size_t characters, std::string_view what);

// Whether such a note of `clip` stands in the text on a line of its own.
bool has_clip_note(std::string_view text, std::string_view what);

// As much as there is room for, with "[truncated]" at the end: the note counts too.
std::string clip_within(std::string_view text, std::size_t room);

// The beginning without a note.
std::string_view first_characters(std::string_view text, std::size_t characters);

// How much room is left beside texts that take so much.
constexpr std::size_t left_of(std::size_t room, std::size_t used) {
  return room - std::min(room, used);
}

}  // namespace orvane
