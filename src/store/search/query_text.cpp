/*
 * Works on the bare text of searches: whether it asks about an earlier session, what its normal
 * form is, and how many words two of them share. The phrases and `similarity` both go by letters
 * and digits, with anything else parting words. `similarity` does not level case itself, so both
 * texts should be normalized before.
 */
#include "store/search/query_text.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "core/scripts.h"
#include "store/words/fts_query.h"

namespace orvane::query_text {
namespace {

constexpr std::size_t most_characters = 256;

// Anywhere in the text: there are no blanks between words.
constexpr std::string_view chinese[] = {
    "之前",   "上次",   "上回",   "上一次", "那次",     "那回",     "前几天",
    "前天",   "昨天",   "那天",   "上周",   "上星期",   "上个月",   "的会话",
    "次会话", "个会话", "会话里", "会话中", "历史会话", "当时我们", "我们当时"};

// Compared with lower-case text whose punctuation has become blanks, so an entry with a capital or
// an apostrophe would never match. Accents are kept, hence the spellings with and without them.
constexpr std::string_view phrases[] = {
    "last time",        "last session",      "previous session", "earlier session",
    "that session",     "the session where", "yesterday",        "the other day",
    "last week",        "when we",           "we did",           "did we",
    "what did we",      "how did we",        "back then",        "earlier we",
    "previously",       "última sessão",     "ultima sessao",    "última sessao",
    "ultima sessão",    "sessão anterior",   "sessao anterior",  "onde paramos ontem",
    "decisão anterior", "decisao anterior"};

// The words of both; of unspaced scripts each character.
std::set<std::string> tokens(std::string_view text) {
  std::set<std::string> tokens;
  std::string token;
  const auto end_token = [&] {
    if (!token.empty()) tokens.insert(std::exchange(token, {}));
  };
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    // Ending the token before and after such a character makes it a token of its own, even between
    // Latin letters.
    if (is_cjk(c)) end_token();
    if (text::is_letter_or_digit(c)) text::append_code_point(token, c);
    if (!text::is_letter_or_digit(c) || is_cjk(c)) end_token();
  }
  end_token();
  return tokens;
}

}  // namespace

bool asks_for_past_session(std::string_view text) {
  const std::string lower = text::lower(text);
  const auto is_said = [&](std::string_view phrase) { return lower.find(phrase) != lower.npos; };
  if (std::ranges::any_of(chinese, is_said)) return true;

  // The blanks around text and phrase make whole words match, also at either end. "yesterday's
  // plan" becomes " yesterday s plan ", but "the session, where" gets two blanks in the middle and
  // matches nothing.
  std::string words = " ";
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    text::append_code_point(words, text::is_letter_or_digit(c) ? c : U' ');
  }
  words += ' ';
  return std::ranges::any_of(phrases, [&](std::string_view phrase) {
    return words.find(' ' + std::string(phrase) + ' ') != words.npos;
  });
}

std::string normalized(std::string_view text) {
  std::string words = text::lower(text::collapse_white_space(text));
  std::string_view rest = words;
  // Steps over whole code points, since a cut at a fixed byte could split one. Of 300 letters 44
  // remain in `rest`, and 300 - 44 = 256 are kept.
  for (std::size_t i = 0; i < most_characters && !rest.empty(); ++i) text::next_code_point(rest);
  words.resize(words.size() - rest.size());
  return words;
}

double similarity(std::string_view a, std::string_view b) {
  const std::set<std::string> ours = tokens(a);
  const std::set<std::string> theirs = tokens(b);
  // Two texts without words would otherwise divide 0 by 0.
  if (ours.empty() || theirs.empty()) return 0;
  const auto shared =
      std::ranges::count_if(ours, [&](const std::string& token) { return theirs.contains(token); });
  // "a b" and "a c d" share one word: 2 * 1 / (2 + 3) = 0.4. Repeated words count once, as these
  // are sets.
  return 2.0 * static_cast<double>(shared) / static_cast<double>(ours.size() + theirs.size());
}

}  // namespace orvane::query_text
