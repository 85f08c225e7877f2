// From what people and agents write to what SQLite's full-text search takes.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "core/match_snippet.h"
#include "store/words/stopwords.h"

namespace orvane::fts {

// Only the beginning of a text is searched for: it may be a whole document that somebody pasted.
constexpr std::size_t most_bytes = 4096;

// An expression for the tables that have the columns of pages_fts. Words are alternatives, without
// the stop words among them. Phrases in quotes, parentheses, AND, OR, NOT, `word*` and `title:word`
// mean what they mean to SQLite; a text in which they make no sense to it is taken as words. Empty
// when there is nothing to search for.
std::string expression(db::Connection& db, std::string_view text, const Stopwords& stopwords);

// The phrases of such an expression, or of any other: SQLite counts and weighs each by itself.
std::vector<std::string> phrases(std::string_view expression);

// Whether a text asks for more than its words. One quote or parentheses alone are only how people
// write, and so is a NOT among stop words.
bool has_syntax(std::string_view text, const Stopwords& stopwords);
// A message in quotes, say, or a question with one: what nobody has written like that may be asked for by its words. A
// message has another port or path each time.
bool is_quotation(std::string_view text, const Stopwords& stopwords);
// SQLite finds nothing by a phrase without one.
bool has_word(std::string_view text);
// The words of any text, each once, in lower case, without stop words. Names are taken apart:
// "foo-bar" is two words.
std::vector<std::string> words(std::string_view text, const Stopwords& stopwords);
// The same for whoever looks for them in a text itself, in any script.
std::vector<SearchWord> search_words(std::string_view text, const Stopwords& stopwords);
// "sessoes" for "sessão", "sessao" for "sessões": one thing and several, where more changes than the last letter.
std::vector<std::string> other_numbers(std::string_view word);
// "legacy peer deps" for legacy-peer-deps or legacy_peer_deps, each once.
std::vector<std::string> compound_names(std::string_view text);
// What only programs call so, as words: "enotempty" for ENOTEMPTY, "max rows" for max_rows.
std::vector<std::string> program_names(std::string_view text);
// Names in which only capitals tell the words apart, as such compounds: "reserveStock" as
// "reserve_Stock". What somebody writes like that stays whole.
std::string names_apart(std::string_view text,
                        const std::function<bool(std::string_view name)>& is_written);
// Finds such a word as core/match_snippet.h compares it.
std::string term(const SearchWord& word);

// --- Scripts that the tokenizer cannot split -----------------------------------------------------

// What the tables for Chinese, Japanese, Korean and Arabic hold of a text (see pages_cjk_fts),
// separated by blanks. In scripts without blanks between words these are single characters and
// pairs of neighbours; Arabic words stand in one of their several spellings. Other words are in the
// ordinary tables, and here only where no blank parts them from such characters.
std::string cjk_index_text(std::string_view text);

// An expression for these tables, if the text has anything for them.
std::optional<std::string> cjk_expression(std::string_view text);

}  // namespace orvane::fts
