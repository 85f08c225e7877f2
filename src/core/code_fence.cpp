/*
 * Follows Markdown fences from line to line. A `length_` of 0 means that no fence is open, so the
 * lines of one text must come in order, and each text needs a new object.
 */
#include "core/code_fence.h"

#include <algorithm>

#include "base/text.h"

namespace orvane {

bool CodeFence::is_code(std::string_view line) {
  const bool was_open = length_ > 0;
  const std::size_t indent = std::min(line.find_first_not_of(' '), line.size());
  line.remove_prefix(indent);
  const char character = line.empty() ? 0 : line[0];
  if (indent > 3 || (character != '`' && character != '~')) return was_open;
  const std::size_t length = std::min(line.find_first_not_of(character), line.size());
  if (length < 3) return was_open;

  const std::string_view rest = line.substr(length);
  if (was_open) {
    // Only the same character, at least as often and with nothing behind it, closes: "```" leaves
    // a fence of "````" open.
    if (character == character_ && length >= length_ && text::is_blank(rest)) length_ = 0;
    return true;
  }
  // "```a``` b" is code within a line of text.
  if (character == '`' && rest.find('`') != rest.npos) return false;
  character_ = character;
  length_ = length;
  return true;
}

}  // namespace orvane
