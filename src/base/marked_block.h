// A block of ours in a text that belongs to a person, such as a rules file for agents:
//
//   <!-- orvane:start -->
//   ...
//   <!-- orvane:end -->
//
// Whatever people write round it stays byte for byte. A marker counts only where it stands alone on
// its line, perhaps with blanks: a sentence may speak of it. Of several begin markers the last
// before the first end marker counts, and one without an end marker is only text: nobody's words
// are taken for ours.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane {

struct BlockMarkers {
  std::string_view begin;
  std::string_view end;
};

// The block with its markers and the line break behind it, as a part of `text`.
std::optional<std::string_view> find_marked_block(std::string_view text,
                                                  const BlockMarkers& markers);

// The content between its markers, each on a line of its own. No line of the content may be a
// marker.
std::string marked_block(std::string_view content, const BlockMarkers& markers);

// The text with this block in the place of the old one, else behind an empty line at the end.
std::string with_marked_block(std::string_view text, std::string_view content,
                              const BlockMarkers& markers);

// The text without the block, and without the empty line that was put before it at the end.
std::string without_marked_block(std::string_view text, const BlockMarkers& markers);

}  // namespace orvane
