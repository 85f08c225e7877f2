/*
 * Flattens a text to small plain letters with a blank on both sides of each word; the searches
 * then tell whole words by those blanks.
 */
#include "core/spoken_text.h"

#include "base/text.h"

namespace orvane {

SpokenText::SpokenText(std::string_view text) {
  const std::string lower = text::composed(text::lower(text));
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    const bool is_apostrophe = c == '\'' || c == U'’';
    if (is_apostrophe || text::is_letter_or_digit(c) || c == '#' || c == '+') {
      text::append_code_point(form_, is_apostrophe ? U'\'' : text::plain_letter(c));
    } else if (form_.back() != ' ') {
      // Only the first of several separators ends a word: "a, b" becomes " a b " and counts two.
      form_ += ' ';
      ++count_;
    }
  }
  if (form_.back() == ' ') return;
  form_ += ' ';
  ++count_;
}

bool SpokenText::has(std::string_view phrase) const {
  // A hit inside a word doesn't end the search: in " pnpm npm " the phrase "npm" is first found at
  // 2, then at 6.
  for (std::size_t at = form_.find(phrase); at != form_.npos; at = form_.find(phrase, at + 1))
    if (at > 0 && form_[at - 1] == ' ' && form_[at + phrase.size()] == ' ') return true;
  return false;
}

bool SpokenText::begins_with(std::string_view phrase) const {
  return std::string_view(form_).substr(1).starts_with(phrase) && form_[phrase.size() + 1] == ' ';
}

std::string_view SpokenText::words() const { return text::trim(form_); }

}  // namespace orvane
