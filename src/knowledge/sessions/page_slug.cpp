/*
 * Turns a title into a name that a file can have. The title is composed first and then read by
 * code points: what has a plain ASCII letter or digit is kept, and each run of anything else
 * becomes one hyphen. Letters of other scripts can't be shown that way, so they add a hash of the
 * title's words. Room for the hash is set aside before the words are cut, so it stays whole.
 */
#include "knowledge/sessions/page_slug.h"

#include "base/digest.h"
#include "base/text.h"
#include "core/page_path.h"

namespace orvane::knowledge {
namespace {

constexpr std::size_t longest = 60;

// Drops punctuation before hashing: "a, b!" and "a b" both become "a-b" and so share a hash.
std::string words_of(std::string_view title) {
  std::string words;
  for (std::string_view rest = title; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    if (text::is_letter_or_digit(c))
      text::append_code_point(words, c);
    else if (!words.empty() && words.back() != '-')
      words += '-';
  }
  if (words.ends_with('-')) words.pop_back();
  return words;
}

void cut_between_words(std::string& slug, std::size_t most) {
  if (slug.size() <= most) return;
  const std::size_t hyphen = slug.rfind('-', most);
  // With 60 allowed, a hyphen from 30 to 60 ends the slug there. Without one a word is cut at 60,
  // as stopping earlier would lose over half.
  slug.resize(hyphen != slug.npos && hyphen >= most / 2 ? hyphen : most);
  while (slug.ends_with('-')) slug.pop_back();
}

}  // namespace

std::string title_hash(std::string_view title) {
  return digest::sha256_hex(words_of(text::composed(title))).substr(0, 8);
}

std::string page_slug(std::string_view title, std::string_view nameless) {
  const std::string composed = text::composed(title);
  std::string slug;
  bool has_other_script = false;
  for (std::string_view rest = composed; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    const char32_t letter = text::plain_letter(c);
    if (letter < 0x80 && text::is_letter_or_digit(letter)) {
      slug += static_cast<char>(letter);
      continue;
    }
    has_other_script |= text::is_letter_or_digit(c);
    if (!slug.empty() && slug.back() != '-') slug += '-';
  }
  while (slug.ends_with('-')) slug.pop_back();
  // A title of punctuation alone gives just `nameless`, so all such titles share one slug.
  if (slug.empty())
    return std::string(nameless) + (has_other_script ? "-" + title_hash(title) : "");
  const std::string suffix = has_other_script ? "-" + title_hash(title) : "";
  // A hash with its hyphen takes 9 characters, which leaves 51 for the words.
  cut_between_words(slug, longest - suffix.size());
  slug += suffix;
  return page_path::name_fault(slug + ".md") ? slug + "-" : slug;
}

}  // namespace orvane::knowledge
