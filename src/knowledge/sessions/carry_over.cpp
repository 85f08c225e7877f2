/*
 * Brings the changes between two versions of a text into a copy that somebody has edited
 * meanwhile. `places_in` maps each old line to its place in the copy, and `carry_over` uses that
 * to mark outdated lines and collect new ones before it builds the result. Where the edit removed
 * something, the edit wins. `added_to` answers the simpler question of what an edit merely added.
 */
#include "knowledge/sessions/carry_over.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "base/text.h"
#include "wiki/line_changes.h"

namespace orvane::knowledge {
namespace {

// With their line breaks.
std::vector<std::string_view> lines_of(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    // A last line without a break goes to the end of the text: "a\nb" gives "a\n" and "b".
    const std::size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
    lines.push_back(text.substr(0, length));
    text.remove_prefix(length);
  }
  return lines;
}

// Where a line of the rules is in the edited text. Of one that is gone, what stands in its place
// ends there.
struct Place {
  std::size_t line;
  bool is_there;

  std::size_t behind() const { return line + is_there; }
};

// If "b" in a, b, c became X, Y, then b is gone with place 3, and c is there at 3. This relies on
// changes in ascending order.
std::vector<Place> places_in(std::string_view edited, std::string_view before) {
  std::vector<Place> places;
  std::size_t line = 0;
  const auto keep_until = [&](std::size_t end) {
    while (places.size() < end) places.push_back({line++, true});
  };
  for (const wiki::LineChange& change : wiki::line_changes(before, edited)) {
    keep_until(change.begin);
    line = change.new_end;
    places.resize(change.end, {line, false});
  }
  keep_until(lines_of(before).size());
  return places;
}

}  // namespace

std::string carry_over(std::string_view before, std::string_view after, std::string_view edited) {
  // Editors on other systems, and some agents, end lines differently.
  const bool has_returns = edited.find("\r\n") != edited.npos;
  std::string own = text::replace_all(std::string(edited), "\r\n", "\n");
  if (!own.empty() && !own.ends_with('\n')) own += '\n';

  const auto old_lines = lines_of(before), new_lines = lines_of(after), own_lines = lines_of(own);
  const std::vector<Place> places = places_in(own, before);
  // Looks upwards from the line for its "## " heading. What stands before the first heading counts
  // as there.
  const auto has_section = [&](std::size_t line) {
    for (std::size_t i = line + 1; i-- > 0;)
      if (old_lines[i].starts_with("## ")) return places[i].is_there;
    return true;
  };

  std::vector<bool> is_outdated(own_lines.size());
  // One more than there are lines, for what comes behind the last.
  std::vector<std::string> added(own_lines.size() + 1);  // before each line
  for (const wiki::LineChange& change : wiki::line_changes(before, after)) {
    const bool replaces = change.begin < change.end;
    const auto is_there = [&](std::size_t line) { return places[line].is_there; };
    const auto replaced = std::views::iota(change.begin, change.end);
    // The edit has replaced or deleted all of these lines, so its version stays and the new one is
    // dropped.
    if (replaces && std::ranges::none_of(replaced, is_there)) continue;
    // An insertion belongs to the section of the line before it, so a deleted section does not
    // come back in part.
    const std::size_t neighbour = replaces || change.begin == 0 ? change.begin : change.begin - 1;
    if (neighbour < old_lines.size() && !has_section(neighbour)) continue;
    for (const std::size_t line : replaced | std::views::filter(is_there))
      is_outdated[places[line].line] = true;
    const std::size_t at = replaces && places[change.begin].is_there ? places[change.begin].line
                           : change.begin > 0 ? places[change.begin - 1].behind()
                                              : 0;
    for (std::size_t i = change.new_begin; i < change.new_end; ++i) added[at] += new_lines[i];
  }

  std::string text;
  for (std::size_t i = 0; i <= own_lines.size(); ++i) {
    text += added[i];
    if (i < own_lines.size() && !is_outdated[i]) text += own_lines[i];
  }
  return has_returns ? text::replace_all(std::move(text), "\n", "\r\n") : text;
}

// Gives nothing if any old line was changed or removed, but an empty string if the texts are the
// same.
std::optional<std::string> added_to(std::string_view before, std::string_view edited) {
  const std::string own = text::replace_all(std::string(edited), "\r\n", "\n");
  const auto lines = lines_of(own);
  std::string added;
  for (const wiki::LineChange& change : wiki::line_changes(before, own)) {
    if (change.begin < change.end) return std::nullopt;
    for (std::size_t i = change.new_begin; i < change.new_end; ++i) added += lines[i];
    added += '\n';
  }
  return std::string(text::trim(added));
}

}  // namespace orvane::knowledge
