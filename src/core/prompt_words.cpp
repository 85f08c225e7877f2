/*
 * Cuts a text into sentences and tells which of their words the speaker stands by. sentences_of
 * goes line by line, passes over quoted lines and hands each piece to add_sentence. The other two
 * public functions take one sentence: leaves_open finds questions, doubts and hearsay, and
 * without_quotations first cuts off what follows a lead such as "The README says:" and then takes
 * longer quotations out of the rest.
 */
#include "core/prompt_words.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/code_fence.h"
#include "core/language.h"
#include "core/prompt_parts.h"

namespace orvane {
namespace {

using language::Meaning;

bool is_quoted(std::string_view line, CodeFence& fence) {
  const std::string_view words = text::trim(line);
  // fence.is_code stands first so that no other test can keep a line from it: the fence is handed
  // on from line to line and has to see them all.
  return fence.is_code(line) || line.starts_with("    ") || line.starts_with('\t') || words.starts_with('>') ||
         words.starts_with('|');
}

// Behind "The README says:" and "Translate this mail:" stands what somebody else says. Whoever writes "as I said:" goes on
// himself.
std::optional<std::size_t> begin_of_others_words(std::string_view text) {
  static const re2::RE2 leads_up(fmt::format(R"((?i)(?:(\S+) {}|^\W*(?:please |bitte |por favor )?{}\b[^:]*):(?:\s|$))",
                                             language::any_of(Meaning::says), language::any_of(Meaning::rewrite)));
  re2::StringPiece found[2];
  if (!leads_up.Match(text, 0, text.size(), re2::RE2::UNANCHORED, found, 2)) return std::nullopt;
  if (language::words(Meaning::i).contains(text::lower(found[1]))) return std::nullopt;
  // Behind the colon and the blank after it: 17 for "The README says: always push".
  return static_cast<std::size_t>(found[0].data() - text.data()) + found[0].size();
}

// An apostrophe stands within a word, and prose in code has nothing but words.
std::string without_quoted_parts(std::string_view text) {
  // \B keeps the marks in 5" and don't from opening a quotation, as they stand right behind a
  // letter or digit.
  static const re2::RE2 quotation(
      R"re(\B"(\S[^"]*)"|“([^”]*)”|„([^“”]*)[“”]|«([^»]*)»|\B'(\S.*?\S)'\B|`([\pL ,.']+)`)re");
  static const re2::RE2 order(
      fmt::format(R"((?i)^\W*(?:do not|don['’]t|{}|{}) )", language::any_of(Meaning::always), language::any_of(Meaning::never)));
  constexpr std::ptrdiff_t most_in_name = 3;  // words
  std::string rest;
  re2::StringPiece found;
  while (quotation.Match(text, 0, text.size(), re2::RE2::UNANCHORED, &found, 1)) {
    const std::size_t begin = static_cast<std::size_t>(found.data() - text.data());
    const std::string words = text::collapse_white_space(found);
    // Up to three words are a name and stay, as "yes" does. "never use eval" is as short, but
    // begins like an order and goes.
    const bool is_name =
        std::ranges::count(words, ' ') < most_in_name && !re2::RE2::PartialMatch(words, order);
    rest += text.substr(0, is_name ? begin + found.size() : begin);
    text.remove_prefix(begin + found.size());
  }
  return rest.append(text);
}

void add_sentence(std::vector<std::string>& sentences, std::string_view piece) {
  // For a piece of nothing but blanks the search gives npos; min turns that into the length, since
  // remove_prefix may not go beyond the end.
  piece.remove_prefix(std::min(piece.find_first_not_of(" *-"), piece.size()));
  if (std::string sentence = text::collapse_white_space(piece); !sentence.empty() && sentence.find(left_out) == sentence.npos)
    sentences.push_back(std::move(sentence));
}

}  // namespace

std::vector<std::string> sentences_of(std::string_view text) {
  std::vector<std::string> sentences;
  CodeFence fence;
  for (const std::string_view line : text::split(text, '\n')) {
    if (is_quoted(line, fence)) continue;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
      std::string_view behind = line.substr(i + 1);
      // An end needs white space or the end of the line behind it: next.js stays whole, while "1.
      // never use px" gives "1." and "never use px".
      const bool is_end = line[i] == '.' || line[i] == '!' || line[i] == ';';
      if (!is_end || (!behind.empty() && !text::is_white_space(text::next_code_point(behind))))
        continue;
      add_sentence(sentences, line.substr(begin, i + 1 - begin));
      begin = i + 1;
    }
    add_sentence(sentences, line.substr(begin));
  }
  return sentences;
}

bool leaves_open(std::string_view sentence) {
  // Words are marked off with [^\pL] because \b in RE2 knows only ASCII letters.
  static const re2::RE2 question(fmt::format(R"((?i)\?$|^{}(?:$|[^\pL?][^?]*$)|(?:^|[^\pL]){}(?:$|[^\pL]))", language::any_of(Meaning::asks),
                                             language::any_of(Meaning::doubts)));
  // "He says that we should never rebase", "according to the docs".
  return re2::RE2::PartialMatch(sentence, question) || language::says(SpokenText(sentence), Meaning::hearsay);
}

std::string without_quotations(std::string_view sentence) {
  return without_quoted_parts(
      sentence.substr(0, begin_of_others_words(sentence).value_or(sentence.npos)));
}

}  // namespace orvane
