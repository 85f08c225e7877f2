#include "core/secrets/key_lines.h"

#include <algorithm>
#include <optional>
#include <re2/re2.h>

#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

// Tools break keys after 64, 70 or 76 characters. Marks stand before and behind them: line numbers, "> ", quotes.
constexpr std::size_t shortest = 60, longest = 76, most_before = 32, most_behind = 8;
// The longest keys that people use have some 70. Pictures and archives in base64 go on.
constexpr std::size_t most_lines = 120;

bool is_base64(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '+' || c == '/' || c == '=';
}

struct Range {
  std::size_t begin, end;
};

// The longest piece of base64 in the line. "=" only ends one: a checksum in "sha256=4f..." stands for itself.
Range longest_piece(std::string_view line) {
  Range best{0, 0};
  for (std::size_t begin = 0; begin < line.size();) {
    std::size_t end = begin;
    while (end < line.size() && is_base64(line[end]) && !(end > begin && line[end - 1] == '=' && line[end] != '=')) ++end;
    if (end - begin > best.end - best.begin) best = {begin, end};
    begin = std::max(end, begin + 1);
  }
  return best;
}

// Ordinary texts have none, and this takes a look at each sixtieth character.
bool has_long_piece(std::string_view text) {
  std::size_t from = 0;
  while (from + shortest <= text.size()) {
    std::size_t end = from + shortest - 1, begin = end + 1;
    while (begin > from && is_base64(text[begin - 1])) --begin;
    if (begin == from) return true;
    from = begin <= end ? begin : end + 1;
  }
  return false;
}

// By their first bytes: PNG, JPEG, GIF, WebP, fonts, PDF, ZIP and gzip.
bool begins_file(std::string_view line) {
  for (const std::string_view beginning : {"iVBORw0KGgo", "/9j/", "R0lGOD", "UklGR", "d09G", "JVBERi", "UEsDB", "H4sI"})
    if (line.starts_with(beginning)) return true;
  return false;
}

// Lists of checksums have such lines.
bool is_hexadecimal(std::string_view text) {
  return text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

bool is_full(std::string_view line, Range piece) {
  const std::string_view text = line.substr(piece.begin, piece.end - piece.begin);
  return text.size() >= shortest && text.size() <= longest && piece.begin <= most_before &&
         line.size() - piece.end <= most_behind && looks_random(text) && !is_hexadecimal(text);
}

// Whether the line can be one between the marks of a key: base64 with whatever tools, mails and programs put around it, a
// single word, or a header. Sentences and code have several words.
bool is_of_key(std::string_view line) {
  static const RE2 header(R"([^A-Za-z]*[A-Z][A-Za-z-]+: .*)");
  constexpr std::size_t longest_word = 16;
  std::size_t words = 0, in_base64 = 0;
  for (std::size_t begin = 0; begin < line.size();) {
    std::size_t end = begin;
    while (end < line.size() && is_base64(line[end])) ++end;
    const std::string_view piece = line.substr(begin, end - begin);
    if (piece.size() >= longest_word) in_base64 += piece.size();
    words += piece.find_first_not_of("0123456789+/=") != piece.npos;
    begin = end + 1;
  }
  return words <= 1 || 2 * in_base64 >= line.size() || RE2::FullMatch(line, header);
}

// In a text within a text, too: "\\n" ends a line there.
bool is_key(std::string_view text) {
  static const RE2 line_end(R"(\r?\n|\r|\\+[nr])");
  re2::StringPiece rest(text);
  for (re2::StringPiece found; line_end.Match(text, static_cast<std::size_t>(rest.data() - text.data()), text.size(), RE2::UNANCHORED, &found, 1);) {
    if (!is_of_key(std::string_view(rest.data(), static_cast<std::size_t>(found.data() - rest.data())))) return false;
    rest.remove_prefix(static_cast<std::size_t>(found.end() - rest.data()));
  }
  return is_of_key(rest);
}

}  // namespace

bool is_in_public_block(std::string_view text, std::size_t place) {
  constexpr std::size_t longest = 8000;
  const std::string_view above = text.substr(0, place).substr(place - std::min(place, longest));
  constexpr std::size_t longest_head = 160;
  if (above.substr(above.size() - std::min(above.size(), longest_head)).find("Content-Transfer-Encoding: base64") != above.npos) return true;
  const std::size_t begin = above.rfind("BEGIN ");
  return begin != above.npos && above.substr(0, begin).find_last_not_of(" -") + 2 < begin && above.find("PRIVATE", begin) == above.npos && above.find("--END", begin) == above.npos;
}

void find_keys_between_marks(std::string_view text, std::vector<Found>& found) {
  static const RE2 mark("-----(BEGIN|END) [A-Z0-9 ]*PRIVATE KEY(?: BLOCK)?-----");
  re2::StringPiece found_mark[2];
  std::optional<Range> begin;
  for (std::size_t at = 0; mark.Match(text, at, text.size(), RE2::UNANCHORED, found_mark, 2);) {
    const auto from = static_cast<std::size_t>(found_mark[0].data() - text.data());
    at = from + found_mark[0].size();
    if (found_mark[1] == "BEGIN") {
      begin = Range{from, at};
    } else if (begin) {
      if (is_key(text.substr(begin->end, from - begin->end))) found.push_back({begin->begin, at});
      begin.reset();
    }
  }
}

void find_lines_of_keys(std::string_view text, std::vector<Found>& found) {
  if (!has_long_piece(text)) return;
  Range group{0, 0};
  std::size_t lines = 0, before = 0;
  const auto end_group = [&] {
    if (lines >= 2 && lines <= most_lines && !is_in_public_block(text, group.begin) && !begins_file(text.substr(group.begin))) found.push_back({group.begin, group.end});
    lines = 0;
  };
  for (std::size_t begin = 0; begin < text.size();) {
    const std::size_t end = std::min(text.find('\n', begin), text.size());
    const std::string_view line = text.substr(begin, end - begin);
    const bool may_be_full = line.size() >= shortest && line.size() <= longest + most_before + most_behind;
    if (may_be_full || lines > 0) {
      const Range piece = longest_piece(line.substr(0, longest + most_before + most_behind));
      const std::string_view last = line.substr(piece.begin, piece.end - piece.begin);
      if (may_be_full && is_full(line, piece)) {
        if (lines++ == 0) {
          group.begin = begin + piece.begin;
          before = piece.begin;
        }
        group.end = begin + piece.end;
      } else if (lines > 0) {
        // The last line of a key is short.
        if (piece.begin == before && line.size() - piece.end <= most_behind && last.size() < shortest &&
            (last.ends_with('=') || looks_random(last)))
          group.end = begin + piece.end;
        end_group();
      }
    }
    begin = end + 1;
  }
  end_group();
}

}  // namespace orvane::secrets
