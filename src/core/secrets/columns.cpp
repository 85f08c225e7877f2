/*
 * Finds passwords that stand apart from their names: in a column of a table below its heading, or
 * among the values of an SQL insert. Each search finds a heading by a regular expression, splits
 * it and the rows that follow into cells, and pairs them by position. names_password then decides
 * which columns count. The cells are views into the whole text and their places are worked out
 * from pointers, so they must not be replaced by copies.
 */
#include "core/secrets/columns.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/secrets/judges.h"
#include "core/secrets/values.h"
#include "core/secrets/names.h"

namespace orvane::secrets {
namespace {

constexpr std::string_view around_cells = " \t\r\"'`*";

std::string_view plain(std::string_view cell) {
  // A cell of nothing but such signs becomes empty but still points into the text, so a place can
  // be worked out from it.
  cell.remove_prefix(std::min(cell.find_first_not_of(around_cells), cell.size()));
  cell = cell.substr(0, cell.find('"'));  // the text around the table may end there
  return cell.substr(0, cell.find_last_not_of(around_cells) + 1);
}

// "----+----", "|---|:--|"
bool is_ruler(std::string_view line) { return line.find_first_not_of("-=+|: \t\r") == line.npos; }

std::string_view line_above(std::string_view text, std::size_t begin) {
  // At the start of the text, or where `begin` is in the middle of a line, the result is empty,
  // which is_ruler accepts.
  if (begin == 0 || text[begin - 1] != '\n') return {};
  const std::string_view above = text.substr(0, begin - 1);
  return above.substr(above.rfind('\n') + 1);  // npos + 1 is 0
}

// What separates the cells.
char separator_of(std::string_view line) {
  // The first that occurs wins, so a table drawn with '|' may have commas in its cells.
  for (const char separator : {'|', '\t', ',', ';'})
    if (line.find(separator) != line.npos) return separator;
  // A line break cannot occur in the line, so cells_of returns it whole, as one cell, and it is
  // not taken for a heading.
  return line.find("  ") != line.npos ? ' ' : '\n';
}

// Separators within quotes belong to the cell. Programs that separate columns by blanks put two or more between them.
std::vector<std::string_view> cells_of(std::string_view line, char separator) {
  std::vector<std::string_view> cells;
  bool is_quoted = false;
  std::size_t begin = 0;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '"') is_quoted = !is_quoted;
    if (is_quoted || line[i] != separator || (separator == ' ' && !line.substr(i).starts_with("  "))) continue;
    cells.push_back(line.substr(begin, i - begin));
    // Goes to the last blank of the gap, so that five blanks make one border and not several empty
    // cells.
    if (separator == ' ') i = std::min(line.find_first_not_of(' ', i), line.size()) - 1;
    begin = i + 1;
  }
  cells.push_back(line.substr(begin));
  return cells;
}

// "Password", "user_password"; not a line of code with commas in it.
bool names_password(std::string_view head) {
  constexpr std::size_t longest = 30;
  return head.size() < longest && head.find_first_of("()=.'\"") == head.npos && told_by(head) == Telling::password;
}

bool is_password(std::string_view cell, std::string_view after) {
  // The empty name makes is_spoken treat the cell as unquoted, so it needs five characters with a
  // letter and a digit among them.
  return !cell.empty() && can_be_secret(cell) && is_spoken("", cell, after);
}

// The values of one row, from behind its bracket; `at` goes behind the closing one.
std::vector<std::string_view> values_at(std::string_view text, std::size_t& at) {
  constexpr std::size_t longest = 10'000;
  std::vector<std::string_view> values;
  // The limit keeps a bracket that is never closed from drawing in the rest of a long text.
  const std::size_t end = std::min(text.size(), at + longest);
  int depth = 0;
  char quote = 0;
  for (std::size_t begin = at; at < end; ++at) {
    const char c = text[at];
    if (quote != 0) {
      if (c == quote) quote = 0;
    } else if (c == '\'' || c == '"') {
      quote = c;
    } else if (c == '(') {
      ++depth;
    } else if (depth == 0 && (c == ',' || c == ')')) {
      // Commas in quotes or inner brackets do not get here: `1, f('a', 2), 'x')` gives three
      // values.
      values.push_back(text.substr(begin, at - begin));
      begin = at + 1;
      if (c == ')') return ++at, values;
    } else if (c == ')') {
      --depth;
    }
  }
  // Without a closing bracket, what was read since the last comma is left out.
  return values;
}

}  // namespace

std::string columns_of_passwords() {
  // The name has to end its cell, with a separator, two blanks or the end of the line behind it;
  // "password reset" does not match.
  return R"((?im)(?:password|passwd|passwort|senha|pwd)["'`* ]*(?:[,;|\t\r]|  |$))";
}

void find_columns_of_passwords(std::string_view text, std::vector<Found>& found) {
  static const RE2 head(columns_of_passwords());
  re2::StringPiece match;
  for (std::size_t at = 0; head.Match(text, at, text.size(), RE2::UNANCHORED, &match, 1);) {
    const auto place = static_cast<std::size_t>(match.data() - text.data());
    const std::size_t before = place == 0 ? text.npos : text.rfind('\n', place - (text[place] == '\n'));
    const std::size_t begin = std::max(before + 1, at);  // npos + 1 is 0
    at = std::max(std::min(text.find('\n', place + 1), text.size()), at + 1);
    std::string_view line = text.substr(begin, at - begin);
    if (std::ranges::count(line, '"') % 2 == 1) line.remove_prefix(line.rfind('"') + 1);  // the table begins in a text
    const char separator = separator_of(line);
    const std::vector<std::string_view> heads = cells_of(line, separator);
    // A single filled cell makes no table.
    if (std::ranges::count_if(heads, [](std::string_view cell) { return !plain(cell).empty(); }) < 2) continue;
    // With numbers, or in the middle of a table, it is a row: the program `passwd` in a list of packages.
    const std::string_view above = line_above(text, begin);
    const bool has_number = std::ranges::any_of(heads, [](std::string_view cell) { return plain(cell).find_first_of("0123456789") == 0; });
    // An empty line above counts as a ruler, so a heading may be the first line or stand below a
    // blank one.
    if (has_number || (!is_ruler(above) && cells_of(above, separator).size() == heads.size())) continue;
    while (at + 1 < text.size()) {
      const std::size_t end = std::min(text.find('\n', at + 1), text.size());
      const std::string_view row = text.substr(at + 1, end - at - 1);
      const std::vector<std::string_view> cells = cells_of(row, separator);
      // This also guards cells[i] below, which is read for each heading. `at` stays in front of
      // the row that ends the table, so the search for the next heading includes that row.
      if (!is_ruler(row) && cells.size() < heads.size()) break;
      if (row.empty()) break;
      // A ruler may have fewer cells than the heading, so its cells must not be read.
      for (std::size_t i = 0; !is_ruler(row) && i < heads.size(); ++i) {
        const std::string_view cell = plain(cells[i]);
        const auto from = static_cast<std::size_t>(cell.data() - text.data());
        if (names_password(plain(heads[i])) && is_password(cell, text.substr(from + cell.size())))
          found.push_back({from, from + cell.size()});
      }
      at = end;
    }
  }
}

std::string inserts_of_passwords() {
  return R"((?i)\binto\s+[^\s()]+\s*\(([^()]*(?:password|passwd|passwort|senha|pwd)[^()]*)\)\s*values\s*\()";
}

void find_inserted_passwords(std::string_view text, std::vector<Found>& found) {
  static const RE2 insert(inserts_of_passwords());
  // Group 1 is a value in single quotes, group 2 one in double quotes. NULL or a bare number
  // matches neither and is passed over.
  static const RE2 told(R"re('([^']+)'|"([^"]+)")re"), next_row(R"(\s*,\s*\()");
  re2::StringPiece match[2];
  for (std::size_t at = 0; insert.Match(text, at, text.size(), RE2::UNANCHORED, match, 2);) {
    const std::vector<std::string_view> heads = text::split({match[1].data(), match[1].size()}, ',');
    at = static_cast<std::size_t>(match[0].end() - text.data());
    // Each round reads one row. The step runs only after next_row has matched, so `comma` is set
    // by then: `(1, 'a'), (2, 'b')` takes two rounds.
    for (re2::StringPiece comma;; at = static_cast<std::size_t>(comma.end() - text.data())) {
      const std::vector<std::string_view> values = values_at(text, at);
      for (std::size_t i = 0; i < std::min(values.size(), heads.size()); ++i) {
        re2::StringPiece value[3];
        if (!names_password(plain(heads[i])) || !told.Match(values[i], 0, values[i].size(), RE2::UNANCHORED, value, 3)) continue;
        const re2::StringPiece& word = value[1].empty() ? value[2] : value[1];
        const auto begin = static_cast<std::size_t>(word.data() - text.data());
        if (can_be_secret(word)) found.push_back({begin, begin + word.size()});
      }
      // The next row must follow directly; otherwise the outer search goes on from behind the last
      // one.
      if (!next_row.Match(text, at, text.size(), RE2::ANCHOR_START, &comma, 1)) break;
    }
  }
}

}  // namespace orvane::secrets
