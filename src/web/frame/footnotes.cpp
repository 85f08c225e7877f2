/*
 * Splits a Markdown text into its body and its footnotes in one pass over the lines. While a note
 * is open, lines that continue it go to the note; other lines either start a new note or go to the
 * body unchanged.
 */
#include "web/frame/footnotes.h"

#include <algorithm>

#include "base/text.h"
#include "core/code_fence.h"

namespace orvane::web {
namespace {

// Whether the line can be nothing but more of the paragraph before it.
bool goes_on(std::string_view line) { return std::string_view("#>`~|-*+<[").find(line.front()) == std::string_view::npos; }

}  // namespace

std::string_view footnote_label(std::string_view text) {
  if (!text.starts_with("[^")) return {};
  const std::size_t end = text.find_first_of("] \t\n[", 2);
  // A space, a line end or another '[' before the closing bracket means there is no label; "[^]"
  // gives an empty one too.
  return end == text.npos || text[end] != ']' ? std::string_view() : text.substr(2, end - 2);
}

Footnotes take_footnotes(std::string_view text) {
  Footnotes found;
  CodeFence fence;
  std::string second;  // of a name that was there before: the first counts
  std::string* note = nullptr;
  bool is_in_paragraph = false;
  while (!text.empty()) {
    const std::string_view whole = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
    text.remove_prefix(whole.size());
    const std::size_t indent = std::min(whole.find_first_not_of(" \t"), whole.size());
    const std::string_view line = whole.substr(indent);
    const bool is_blank = line.find_first_not_of("\r\n") == line.npos;
    const bool is_indented = indent >= 4 || whole.starts_with('\t');
    // The blank test must come first, since goes_on reads the line's first character.
    if (note && (is_blank || is_indented || (is_in_paragraph && goes_on(line)))) {
      // Takes off one level of indentation, a tab or up to four spaces; deeper indentation stays
      // for nested Markdown.
      note->append(whole.substr(whole.starts_with('\t') ? 1 : std::min<std::size_t>(indent, 4)));
      is_in_paragraph = !is_blank;
      continue;
    }
    note = nullptr;
    // The fence is asked first so that it sees indented lines too.
    const std::string_view label = fence.is_code(whole) || is_indented ? std::string_view() : footnote_label(line);
    // For "[^1]" this is 1 + 3 = 4, where the colon must stand.
    const std::size_t mark = label.size() + 3;  // with its brackets
    if (label.empty() || !line.substr(mark).starts_with(':')) {
      found.body += whole;
      continue;
    }
    const auto [place, is_new] = found.notes.try_emplace(text::ascii_lower(label));
    note = is_new ? &place->second : &second;
    note->append(line.substr(mark + 1));
    is_in_paragraph = true;
  }
  return found;
}

}  // namespace orvane::web
