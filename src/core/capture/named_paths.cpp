/*
 * Collects every reading of a text that might be a path, and leaves it to the caller to sort them
 * out. Results are appended, so what `paths` held before stays, and one path may appear more than
 * once. Words end in the same treatment as file names, while prose is cut up separately and
 * filtered by looks.
 */
#include "core/capture/named_paths.h"

#include <algorithm>

#include "base/url.h"
#include "core/capture/place.h"

namespace orvane::capture {
namespace {

// Calls `take` with each piece between signs that seldom belong to a path.
template <class Take>
void for_each_piece(std::string_view text, const Take& take,
                    std::string_view separators = " \t\r\n\"'`=:,;@|&<>()[]{}") {
  // Pieces are views into `text` and never empty: "a,,b" gives "a" and "b". The last one has no
  // separator behind it, hence the bounds.
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of(separators), text.size());
    if (end > 0) take(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

bool looks_like_path(std::string_view piece) {
  return piece.find_first_of("./\\") != piece.npos && piece.find(unknown_text) == piece.npos;
}

}  // namespace

void add_paths_in_file_name(std::string name, std::vector<std::string>& paths) {
  std::string_view text = name;
  if (const std::size_t url = text.find("file://"); url != text.npos) {
    std::string_view path = text.substr(url + 7);
    path.remove_prefix(std::min(path.find('/'), path.size()));  // a host
    paths.push_back(percent_decode(path));
  }
  if (text.starts_with('@') || text.starts_with(':')) {
    text.remove_prefix(1);
    paths.emplace_back(text);
  }
  // "a.cpp:10:5" adds "a.cpp" and "a.cpp:10". The search starts at 1, so no cut is empty; in
  // "C:/x:3" the drive's colon uses up one of the three.
  std::size_t end = text.find_first_of(":?", 1);
  for (int parts = 0; parts < 3 && end != text.npos; ++parts) {  // line, column, and more
    paths.emplace_back(text.substr(0, end));
    end = text.find_first_of(":?", end + 1);
  }
  // Must come last, as `text` looks into `name`.
  paths.push_back(std::move(name));
}

void add_paths_in_word(std::string word, std::vector<std::string>& paths) {
  if (word.starts_with("http://") || word.starts_with("https://")) return;
  // Keeps blanks within a name: "--file=my notes.txt" gives "my notes.txt" here, which the finer
  // split below would break in two.
  if (word.find(' ') != word.npos)
    for_each_piece(word, [&](std::string_view piece) { paths.emplace_back(piece); }, "=:,@");
  for_each_piece(word, [&](std::string_view piece) {
    // A piece as long as the word is the word itself, which is added at the end.
    if (piece.size() < word.size()) paths.emplace_back(piece);
    constexpr std::size_t most_letters = 5;  // "-xzfa/b"
    // Any number of flags may stand before the path, so each tail is tried: "-Ia/b" gives "a/b",
    // "/b" and "b".
    if (piece.starts_with('-'))
      for (std::size_t i = 2; i < std::min(piece.size(), most_letters + 1); ++i)
        paths.emplace_back(piece.substr(i));
  });
  add_paths_in_file_name(std::move(word), paths);
}

void add_paths_in_text(std::string_view text, std::vector<std::string>& paths) {
  // Names with blanks stand in quotes, alone or behind a command: "r my notes.txt".
  for_each_piece(
      text,
      [&](std::string_view piece) {
        constexpr std::size_t longest = 256;
        const std::size_t blank = piece.find(' ');
        if (blank == piece.npos || piece.size() > longest ||
            !looks_like_path(piece))
          return;
        paths.emplace_back(piece);
        // For "r my notes.txt" this is "my notes.txt".
        paths.emplace_back(piece.substr(blank + 1));
      },
      "\"'`\r\n");
  for_each_piece(text, [&](std::string_view piece) {
    // Ends of sentences go first, so that "done." has no dot left and is dropped below.
    while (piece.ends_with('.') || piece.ends_with('?') || piece.ends_with('!'))
      piece.remove_suffix(1);
    if (piece.size() < 2 || !looks_like_path(piece)) return;
    paths.emplace_back(piece);
    const bool is_in_patch = piece.starts_with("a/") || piece.starts_with("b/");
    // Both readings stay, since a folder may really be called "a" or "b".
    if (is_in_patch) paths.emplace_back(piece.substr(2));
  });
}

}  // namespace orvane::capture
