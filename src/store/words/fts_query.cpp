/*
 * Turns free text into full-text expressions that SQLite accepts, and texts into what its tables
 * hold. expression cuts the text, splits it into tokens, lets expand make terms of them and joins
 * these; SQLite is then asked whether it can read the result, and if not, the words are quoted
 * instead. For Chinese, Japanese, Korean and Arabic, cjk_index_text and cjk_expression share
 * cjk_runs, grams and arabic_words, so that a stored text and a search for it take the same form.
 * A change to these helpers therefore needs the tables filled again.
 */
#include "store/words/fts_query.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "core/language.h"
#include "core/scripts.h"
#include "store/words/cjk_words.h"

namespace orvane::fts {
namespace {

// --- Words and syntax ----------------------------------------------------------------------------

bool is_punctuation(char c) {
  // ASCII only, the underscore included. Bytes of longer UTF-8 characters match no range, whether
  // char is signed or not, so strings can be changed byte by byte without harming them.
  return (c > ' ' && c < '0') || (c > '9' && c < 'A') || (c > 'Z' && c < 'a') ||
         (c > 'z' && c < 0x7F);
}

// An expression that somebody wrote is short. Longer texts with quotes and capitals were pasted.
constexpr std::size_t longest_expression = 32;  // pieces between white space

bool is_keyword(std::string_view token) {
  return token == "AND" || token == "OR" || token == "NOT" || token == "NEAR";
}

std::string beginning(std::string_view text) {
  std::string beginning(text::first_bytes(text, most_bytes));
  std::ranges::replace(beginning, '\0', ' ');
  return beginning;
}

// The pieces between white space. Within quotes it belongs to the piece, but a quote that nothing
// closes opens none.
std::vector<std::string> tokens(std::string_view text, bool keeps_phrases = false) {
  std::vector<std::string> tokens(1);
  auto quotes_left = keeps_phrases ? std::ranges::count(text, '"') : 0;
  bool is_quoted = false;
  while (!text.empty()) {
    const char* const begin = text.data();
    const char32_t c = text::next_code_point(text);
    // Counts the quotes still to come, so that the last of an odd number opens nothing: in `say
    // "the end` the count drops to 0 at the only quote, and the blank after it still separates.
    if (c == '"' && keeps_phrases) is_quoted = --quotes_left > 0 && !is_quoted;
    if (!text::is_white_space(c) || is_quoted)
      tokens.back().append(begin, text.data());
    else if (!tokens.back().empty())
      tokens.emplace_back();
  }
  if (tokens.back().empty()) tokens.pop_back();
  return tokens;
}

bool has_operators(std::string_view text) {
  return text.find_first_of("\"()") != text.npos || std::ranges::any_of(tokens(text), is_keyword);
}

// A text of nothing but stop words is searched for them.
std::vector<std::string> without(const Stopwords& stopwords, std::vector<std::string> words) {
  std::vector<std::string> others;
  for (const std::string& word : words)
    if (!stopwords.contains(text::lower(word))) others.push_back(word);
  return others.empty() ? words : others;
}

// Any text as a term. The words of a name stand for it too: foo-bar is also "foo bar".
std::string string_term(std::string_view term) {
  // Within a string SQLite takes two quotes for one, so `"the` becomes `"""the"`. Such a term gets
  // neither a second form nor a prefix star.
  if (term.find('"') != term.npos)
    return fmt::format("\"{}\"", text::replace_all(std::string(term), "\"", "\"\""));
  // The star of a prefix has to stand outside the quotes. A lone * has no word before it and stays
  // text.
  const bool is_prefix = term.ends_with('*') && has_word(term);
  if (is_prefix) term.remove_suffix(1);
  std::string words(term);
  std::ranges::replace_if(words, is_punctuation, ' ');
  words = text::collapse_white_space(words);
  const std::string_view star = is_prefix ? "*" : "";
  // A term that is all punctuation, or has none, needs no second form. Otherwise both are offered:
  // snake_case* gives ("snake_case"* OR "snake case"*).
  if (words.empty() || words == term) return fmt::format("\"{}\"{}", term, star);
  return fmt::format("(\"{0}\"{2} OR \"{1}\"{2})", term, words, star);
}

// SQLite takes a word as it is if there is no punctuation in it.
std::string term_of(std::string_view token) {
  // The star is set aside only for the test and stays in the token. A lone * leaves an empty word
  // and passes as plain; SQLite refuses it, and expression falls back to alternatives.
  const std::string_view word = token.substr(0, token.size() - token.ends_with('*'));
  const bool is_phrase = word.size() > 1 && word.starts_with('"') && word.ends_with('"');
  const bool is_plain = is_phrase || std::ranges::none_of(word, is_punctuation);
  return is_plain ? std::string(token) : string_term(token);
}

// Appends the terms of one token. Parentheses around it are taken off, the inside is expanded by a
// second call, and they go back onto its first and last term: "(a:b)" gives `("a"` and `"b")`.
void expand(std::string_view token, std::vector<std::string>& terms) {
  const std::size_t begin = token.find_first_not_of('(');
  const std::size_t end = token.find_last_not_of(')') + 1;
  if (begin < end && end - begin < token.size()) {
    const std::size_t first = terms.size();
    expand(token.substr(begin, end - begin), terms);
    // An inside like ":" adds no term, and terms[first] would then lie beyond the end.
    if (terms.size() == first) return;
    terms[first].insert(0, begin, '(');
    terms.back().append(token.size() - end, ')');
    return;
  }

  const std::size_t colon = token.find(':');
  const std::string_view column = token.substr(0, colon);
  if (colon == token.npos) {
    terms.push_back(term_of(token));
  } else if ((column == "title" || column == "body") && colon + 1 < token.size()) {
    // The filter names the second column too: title:cache becomes {title title_parts}:cache. A
    // value with quotes goes in as written.
    const std::string_view value = token.substr(colon + 1);
    const bool has_phrase = value.find('"') != value.npos;
    terms.push_back(fmt::format("{{{0} {0}_parts}}:{1}", column,
                                has_phrase ? std::string(value) : term_of(value)));
  } else if (token.find('"') != token.npos) {
    terms.push_back(term_of(token));
  } else {
    // SQLite would read the part before the colon as a column, so a:b becomes the two words "a"
    // and "b".
    for (const std::string& word : tokens(text::replace_all(std::string(token), ":", " ")))
      terms.push_back(string_term(word));
  }
}

// Neighbours belong together. SQLite reads them so by itself, except beside a parenthesis.
std::string conjunction(const std::vector<std::string>& terms) {
  // The search for `:(` is for a column whose term has two forms, where the parenthesis follows
  // the filter: {title title_parts}:("foo-bar" OR "foo bar").
  const auto has_parenthesis = [](std::string_view left, std::string_view right) {
    return left.ends_with(')') || right.starts_with('(') || right.find(":(") != right.npos;
  };
  std::string expression;
  std::string_view before;
  for (const std::string& term : terms) {
    if (!before.empty()) {
      const bool is_bare =
          !is_keyword(before) && !is_keyword(term) && has_parenthesis(before, term);
      expression += is_bare ? " AND " : " ";
    }
    expression += term;
    before = term;
  }
  return expression;
}

// Lets SQLite judge the syntax by running the search. rowid = 0 narrows it to one row at most,
// since only a failure matters; any db::Error counts as a refusal.
bool is_accepted(db::Connection& db, std::string_view expression) {
  try {
    db.one<int>("SELECT 1 FROM pages_fts WHERE pages_fts MATCH ?1 AND rowid = 0", expression);
    return true;
  } catch (const db::Error&) {
    return false;
  }
}

// Every word of a text whose syntax makes no sense.
std::string alternatives(std::string text, const Stopwords& stopwords) {
  // Quotes and parentheses go before the text is split, and each word is then quoted, so keywords
  // lose their meaning: "AND" is searched as a word.
  std::ranges::replace_if(
      text, [](char c) { return c == '"' || c == '(' || c == ')'; }, ' ');
  std::vector<std::string> terms;
  for (const std::string& word : without(stopwords, tokens(text)))
    terms.push_back(string_term(word));
  return fmt::to_string(fmt::join(terms, " OR "));
}

// --- Scripts that the tokenizer cannot split -----------------------------------------------------

struct Range {
  char32_t first;
  char32_t last;
};

template <std::size_t N>
constexpr bool is_in(const Range (&ranges)[N], char32_t c) {
  return std::ranges::any_of(ranges,
                             [c](Range range) { return range.first <= c && c <= range.last; });
}

bool is_arabic(char32_t c) {
  static constexpr Range ranges[] = {
      {0x0600, 0x06FF}, {0x0750, 0x077F}, {0x08A0, 0x08FF}, {0xFB50, 0xFDFF}, {0xFE70, 0xFEFF}};
  return is_in(ranges, c);
}

// Vowel signs, lengthened lines and marks of direction: people write a word with or without them.
bool is_optional_in_arabic(char32_t c) {
  static constexpr Range ranges[] = {{0x061C, 0x061C}, {0x0640, 0x0640}, {0x064B, 0x065F},
                                     {0x0670, 0x0670}, {0x06D6, 0x06ED}, {0x200E, 0x200F},
                                     {0x202A, 0x202E}, {0x2066, 0x2069}};
  return is_in(ranges, c);
}

// Folds digits to ASCII, so 0x0663 becomes '3', and several spellings of a letter to one.
// arabic_words does this to stored and searched text alike, which lets إدارة find اداره.
char32_t plain_arabic(char32_t c) {
  if (c >= 0x0660 && c <= 0x0669) return c - 0x0660 + '0';
  if (c >= 0x06F0 && c <= 0x06F9) return c - 0x06F0 + '0';
  switch (c) {
    case 0x0622:
    case 0x0623:
    case 0x0625:
    case 0x0671:
      return 0x0627;  // alef
    case 0x0624:
      return 0x0648;  // waw
    case 0x0626:
    case 0x0649:
      return 0x064A;  // yeh
    case 0x0629:
      return 0x0647;  // heh
    default:
      return c;
  }
}

// The runs of such characters that have no blanks between their words.
std::vector<std::u32string> cjk_runs(std::string_view text) {
  std::vector<std::u32string> runs(1);
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    if (is_cjk(c))
      runs.back() += c;
    else if (!runs.back().empty())
      runs.emplace_back();
  }
  if (runs.back().empty()) runs.pop_back();
  return runs;
}

// Each piece of so many characters that stand side by side.
std::vector<std::string> grams(std::u32string_view run, std::size_t size) {
  std::vector<std::string> grams;
  // Adding to i, rather than subtracting from the length, keeps a run shorter than size from
  // wrapping around; it yields nothing.
  for (std::size_t i = 0; i + size <= run.size(); ++i) {
    grams.emplace_back();
    for (const char32_t c : run.substr(i, size)) text::append_code_point(grams.back(), c);
  }
  return grams;
}

// The ordinary tables take "使用Postgres保存" for one word, so that nobody finds Postgres there.
std::vector<std::string> words_without_blanks(std::string_view text) {
  std::vector<std::string> words;
  std::string word;
  bool is_beside_cjk = false;
  const auto end_word = [&] {
    if (is_beside_cjk && !word.empty()) words.push_back(word);
    word.clear();
  };
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    if (is_cjk(c)) {
      // Set before end_word so that the word in front of the character is kept, and it still holds
      // for the word behind. In "使用Postgres保存 Redis" Postgres is kept, while the blank clears the
      // flag before Redis.
      is_beside_cjk = true;
      end_word();
    } else if (!text::is_letter_or_digit(c)) {
      end_word();
      is_beside_cjk = false;
    } else {
      text::append_code_point(word, c);
    }
  }
  end_word();
  return words;
}

struct ArabicWords {
  std::vector<std::string> words;
  std::vector<std::string> numbers;
};
// Arabic words and plain numbers come back apart, because cjk_expression wants a number only
// beside Arabic words. Other words are dropped.
ArabicWords arabic_words(std::string_view text) {
  ArabicWords found;
  std::string word;
  bool has_arabic = false;
  const auto end_word = [&] {
    const bool is_number = word.find_first_not_of("0123456789") == word.npos;
    if (has_arabic && !word.empty())
      found.words.push_back(word);
    else if (is_number && !word.empty())
      found.numbers.push_back(word);
    word.clear();
    has_arabic = false;
  };
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    // Skipped before the test for letters, so that a mark inside a word cannot cut it in two.
    if (is_optional_in_arabic(c)) continue;
    if (!text::is_letter_or_digit(c) || is_cjk(c)) {
      end_word();
    } else {
      // Looks at c before it is folded: ٣ alone is stored as 3 but still counts as Arabic.
      has_arabic |= is_arabic(c);
      text::append_code_point(word, plain_arabic(c));
    }
  }
  end_word();
  return found;
}

bool is_ascii(std::string_view text) {
  // The cast makes bytes from 0x80 up negative even where char is unsigned.
  return std::ranges::all_of(text, [](char c) { return static_cast<signed char>(c) >= 0; });
}

}  // namespace

bool has_word(std::string_view text) {
  while (!text.empty())
    if (text::is_letter_or_digit(text::next_code_point(text))) return true;
  return false;
}

std::string expression(db::Connection& db, std::string_view text, const Stopwords& stopwords) {
  const std::string searched = beginning(text);
  const bool is_plain = !has_operators(searched);
  std::vector<std::string> words = tokens(searched, true);
  // Stop words go only from a text without operators: "the AND cache" would lose its left side.
  if (is_plain) words = without(stopwords, std::move(words));
  std::vector<std::string> terms;
  for (const std::string& word : words) expand(word, terms);
  // Without operators any of the words may match. With them, neighbours that no operator joins
  // must both match.
  std::string expression = is_plain ? fmt::to_string(fmt::join(terms, " OR ")) : conjunction(terms);
  if (expression.empty() || is_accepted(db, expression)) return expression;
  return alternatives(searched, stopwords);
}

// Takes one element at a time off the front: a quoted string, a column filter, a star, a bare word
// or a single other character. At least one character goes in each round, so the loop ends on any
// input. Of `{title title_parts}:cache` only cache is left.
std::vector<std::string> phrases(std::string_view rest) {
  const auto is_plain = [](char c) { return !is_punctuation(c) && c != ' '; };
  std::vector<std::string> phrases;
  while (!rest.empty()) {
    std::size_t end = 1;
    if (rest.front() == '"') {
      // Two quotes in a row belong to the string, so `"""the"` is one phrase. A string that
      // nothing closes reaches to the end.
      for (end = rest.find('"', 1); end != rest.npos && rest.substr(end + 1).starts_with('"');)
        end = rest.find('"', end + 2);
      end = end == rest.npos ? rest.size() : end + 1;
      phrases.emplace_back(rest.substr(0, end));
    } else if (rest.front() == '{') {  // names of columns
      end = std::min(rest.find('}'), rest.size() - 1) + 1;
    } else if (rest.front() == '*' && !phrases.empty()) {
      phrases.back() += '*';
    } else if (is_plain(rest.front())) {
      end = std::ranges::find_if_not(rest, [&](char c) { return is_plain(c) || c == '_'; }) - rest.begin();
      const bool is_column = rest.substr(end).starts_with(':');
      if (!is_column && !is_keyword(rest.substr(0, end))) phrases.emplace_back(rest.substr(0, end));
    }
    rest.remove_prefix(end);
  }
  return phrases;
}

// The length is checked first, so that a long pasted text is plain even with quotes in it. Then
// two quotes are enough; otherwise some piece has to be a prefix, a column with its value, or a
// keyword in a text without stop words.
bool has_syntax(std::string_view text, const Stopwords& stopwords) {
  const std::string searched = beginning(text);
  const std::vector<std::string> pieces = tokens(searched);
  if (pieces.size() > longest_expression) return false;
  if (std::ranges::count(searched, '"') > 1) return true;
  // "Why do we NOT use it?" raises its voice and excludes nothing.
  const bool is_sentence = std::ranges::any_of(pieces, [&](const std::string& piece) {
    return !is_keyword(piece) && stopwords.contains(text::lower(piece));
  });
  return std::ranges::any_of(pieces, [&](std::string_view token) {
    // a* passes but **a** does not, since the word must neither begin nor end with punctuation.
    const bool is_prefix = token.ends_with('*') && token.size() > 1 &&
                           !is_punctuation(token.front()) &&
                           !is_punctuation(token[token.size() - 2]);
    const bool names_column = (token.starts_with("title:") || token.starts_with("body:")) &&
                              !token.ends_with(':');
    return is_prefix || names_column || (is_keyword(token) && !is_sentence);
  });
}

// Needs a word outside the quotes, or more than three different ones within, and no other syntax
// outside them.
bool is_quotation(std::string_view text, const Stopwords& stopwords) {
  constexpr std::size_t longest_phrase = 3;  // which somebody wants as it is
  std::string others;
  std::string quoted;
  bool is_quoted = false;
  // Split at quotes, the parts lie outside and inside by turns. The blank after each keeps words
  // apart and leaves "title: " of title:"two words", which the test for columns looks for.
  for (const std::string_view part : text::split(text, '"')) {
    (is_quoted ? quoted : others).append(part).append(" ");
    is_quoted = !is_quoted;
  }
  const bool names_column = others.find("title: ") != others.npos || others.find("body: ") != others.npos;
  const bool may_differ = has_word(others) || words(quoted, {}).size() > longest_phrase;
  return may_differ && !names_column && !has_syntax(others, stopwords);
}

std::vector<std::string> words(std::string_view text, const Stopwords& stopwords) {
  std::vector<std::string> words;
  std::string word;
  const auto end_word = [&] {
    if (!word.empty() && std::ranges::count(words, word) == 0) words.push_back(word);
    word.clear();
  };
  const std::string lower = text::lower(beginning(text));
  bool is_in_cjk = false;
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    // No blank stands between the two scripts of "Redis缓存".
    if (!text::is_letter_or_digit(c) || is_cjk(c) != is_in_cjk) end_word();
    // The comparison above needs the script of the character before, so this has to come after it.
    is_in_cjk = is_cjk(c);
    if (text::is_letter_or_digit(c)) text::append_code_point(word, c);
  }
  end_word();
  return without(stopwords, std::move(words));
}

// Words with Chinese, Japanese or Korean characters are passed over, as cjk_words supplies those.
// The other forms of a word follow right behind it, and repeats among them stay.
std::vector<SearchWord> search_words(std::string_view text, const Stopwords& stopwords) {
  std::vector<SearchWord> searched;
  for (const std::string& word : words(text, stopwords)) {
    if (has_cjk(word)) continue;
    searched.emplace_back(word);
    for (const std::string& other : other_numbers(word)) searched.emplace_back(other);
  }
  if (const std::string cjk = cjk_words(text); !cjk.empty())
    for (const std::string_view word : text::split(cjk, ' ')) searched.emplace_back(word);
  return searched;
}

// Compares without accents and tries each pair in both directions. Given a pair "ao oes",
// "sessões" is read as "sessoes" and yields "sessao". At least two bytes must stand before the
// ending.
std::vector<std::string> other_numbers(std::string_view word) {
  constexpr std::size_t shortest = 2;  // before the ending
  std::string plain;
  while (!word.empty()) text::append_code_point(plain, text::plain_letter(text::next_code_point(word)));
  std::vector<std::string> others;
  for (const std::string_view pair : language::phrases(language::Meaning::numbers)) {
    const std::size_t blank = pair.find(' ');
    if (blank == pair.npos) continue;
    const std::string_view one = pair.substr(0, blank), several = pair.substr(blank + 1);
    for (const auto& [ending, other] : {std::pair(one, several), std::pair(several, one)})
      if (plain.ends_with(ending) && plain.size() >= ending.size() + shortest)
        others.push_back(plain.substr(0, plain.size() - ending.size()).append(other));
  }
  return others;
}

// A hyphen or underscore becomes a blank only directly behind a letter or digit; a second one in a
// row ends the name, as other characters do. Capitals stay as written.
std::vector<std::string> compound_names(std::string_view text) {
  std::vector<std::string> names;
  std::string name;
  const auto end_name = [&] {
    if (name.ends_with(' ')) name.pop_back();
    if (name.find(' ') != name.npos && std::ranges::count(names, name) == 0) names.push_back(name);
    name.clear();
  };
  for (text = text::first_bytes(text, most_bytes); !text.empty();) {
    const char32_t c = text::next_code_point(text);
    if (text::is_letter_or_digit(c))
      text::append_code_point(name, c);
    else if ((c == '_' || c == '-') && !name.empty() && !name.ends_with(' '))
      name += ' ';
    else
      end_name();
  }
  end_name();
  return names;
}

// A name needs at least five characters and one of three signs: five capitals and no small letter
// (ENOTEMPTY, but not E2BIG with its four), a small letter right before a capital, or an
// underscore after the first character.
std::vector<std::string> program_names(std::string_view text) {
  constexpr std::size_t shortest = 5;
  const auto is_small = [](char c) { return c >= 'a' && c <= 'z'; };
  const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
  std::vector<std::string> names;
  std::string name;
  const auto end_name = [&] {
    const auto capitals = static_cast<std::size_t>(std::ranges::count_if(name, is_capital));
    const bool is_code = capitals >= shortest && std::ranges::none_of(name, is_small);
    const bool has_hump = std::ranges::adjacent_find(name, [&](char one, char next) {
                            return is_small(one) && is_capital(next);
                          }) != name.end();
    const bool is_joined = name.find('_', 1) != name.npos;
    if (name.size() >= shortest && (is_code || has_hump || is_joined)) {
      std::ranges::replace(name, '_', ' ');
      names.push_back(text::lower(text::trim(name)));
    }
    name.clear();
  };
  for (const char c : text::first_bytes(text, most_bytes)) {
    if (c == '_' || (c > ' ' && !is_punctuation(c)))
      name += c;
    else
      end_name();
  }
  end_name();
  return names;
}

// Builds each name twice, as written and with underscores, and chooses at its end. parts is longer
// only if an underscore went in, so is_written is asked about such names alone. HTTPServer has no
// small letter right before a capital and stays. What lies past most_bytes is cut off.
std::string names_apart(std::string_view text,
                        const std::function<bool(std::string_view name)>& is_written) {
  const auto is_small = [](char c) { return c >= 'a' && c <= 'z'; };
  const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
  std::string apart;
  std::string name;
  std::string parts;
  const auto end_name = [&] {
    apart += parts.size() > name.size() && !is_written(name) ? parts : name;
    name.clear();
    parts.clear();
  };
  for (const char c : text::first_bytes(text, most_bytes)) {
    if (c <= ' ' || is_punctuation(c)) {
      end_name();
      apart += c;
      continue;
    }
    if (is_capital(c) && !name.empty() && is_small(name.back())) parts += '_';
    name += c;
    parts += c;
  }
  end_name();
  return apart;
}

// Quotes are not doubled here, so word.text must hold none.
std::string term(const SearchWord& word) {
  return fmt::format("\"{}\"{}", word.text, word.is_beginning ? "*" : "");
}

std::string cjk_index_text(std::string_view text) {
  // ASCII has nothing for these tables. Unlike a search, a text is indexed to its end.
  if (is_ascii(text)) return {};
  std::vector<std::string> words;
  const auto add = [&](std::vector<std::string> more) {
    std::ranges::move(more, std::back_inserter(words));
  };
  for (const std::u32string& run : cjk_runs(text)) {
    // The pairs of a run must stand side by side and in order, because cjk_expression looks for
    // 記憶庫 as the phrase "記憶 憶庫". The single characters serve a search for just one.
    add(grams(run, 1));
    add(grams(run, 2));
  }
  add(words_without_blanks(text));
  add(arabic_words(text).words);
  return fmt::to_string(fmt::join(words, " "));
}

std::optional<std::string> cjk_expression(std::string_view text) {
  std::string searched = beginning(text);
  std::vector<std::string> terms;
  std::vector<std::string> numbers;
  bool has_arabic = false;
  if (is_ascii(searched)) return std::nullopt;
  // These characters stand for themselves only side by side, as in a phrase.
  std::ranges::replace(searched, '"', ' ');
  for (const std::string& token : tokens(searched)) {
    // OR needs no term of its own, because the terms are joined by it. Another operator would lose
    // its meaning in that join, so the whole text gives no expression.
    if (is_keyword(token) && token != "OR") return std::nullopt;
    std::string_view value = token;
    value.remove_prefix(std::min(value.find_first_not_of('('), value.size()));
    std::string column;
    for (const std::string_view name : {"title:", "body:"}) {
      if (!value.starts_with(name)) continue;
      column = name;
      value.remove_prefix(name.size());
    }
    const auto term = [&](std::string_view words) {
      return fmt::format("{}\"{}\"", column, words);
    };
    // A lone character is searched as itself, a longer run by its pairs. The x in "記憶庫 x 記" is
    // left out.
    for (const std::u32string& run : cjk_runs(value))
      terms.push_back(
          term(fmt::to_string(fmt::join(grams(run, std::min<std::size_t>(run.size(), 2)), " "))));
    const ArabicWords arabic = arabic_words(value);
    for (const std::string& word : arabic.words) terms.push_back(term(word));
    // Held back until the whole text is read: in "3 إدارة" the number comes before the Arabic word
    // that makes it count.
    for (const std::string& number : arabic.numbers) numbers.push_back(term(number));
    has_arabic |= !arabic.words.empty();
  }
  // A number alone is found in the ordinary tables.
  if (has_arabic) std::ranges::move(numbers, std::back_inserter(terms));
  if (terms.empty()) return std::nullopt;
  return fmt::to_string(fmt::join(terms, " OR "));
}

}  // namespace orvane::fts
