// Places in a file system, told from texts alone: the disk is never asked. Agents and people write
// paths in many ways; as places they can be compared. "/a/b", "c:/a/b" and "//server/share/a" are
// places. Windows ignores case, so its places are in lower case.
//
// A place may hold wildcards and then stands for many paths: "?" is a character of a name, "*" any
// part of a name, "**" any text. "/**" is any number of names, also none: "/r/**" is /r and all
// below it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::capture {

// Stands in a path for text that only the running program knows, such as a variable's value.
constexpr char unknown_text = '\x01';

// Of an absolute path.
std::optional<std::string> place_of(std::string_view path);

// Where `path` may lead from the place `directory`. Nothing for a blank path, and for one that
// depends on more than its text ("C:notes.txt"). Shells on Windows read "/c/notes" in two ways.
std::vector<std::string> places_from(std::string_view directory, std::string_view path);

bool is_on_windows(std::string_view place);

// A path with unknown text in it may lead anywhere.
inline bool is_anywhere(std::string_view place) {
  return place.starts_with("/**") || (is_on_windows(place) && place.substr(2).starts_with("/**"));
}

// How to find on a disk what a place with wildcards stands for: from `folder` on, each name in
// turn. A name with "**" in it means all that is below, whatever follows.
struct PlaceSearch {
  std::string_view folder;
  std::vector<std::string_view> names;
};
PlaceSearch search_for(std::string_view place);

}  // namespace orvane::capture
