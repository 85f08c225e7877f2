#include "store/text_search.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <string>
#include <unordered_map>

#include "base/fts_relevance.h"
#include "core/match_snippet.h"
#include "store/fts_query.h"

namespace orvane {

// Hyphenated names stand in `title` and `body` as a whole, in the other columns by their parts. Only
// what somebody puts into quotes may need the first two.
const TextTable pages_text = {.name = "pages_fts",
                              .weights = "0.5, 0.1, 2.0, 5.0, 1.0, 0.0",
                              .matches_beginnings = true,
                              .cjk_name = "pages_cjk_fts",
                              .cjk_weights = "5.0, 1.0, 2.0"};
const TextTable observations_text = {.name = "observations_fts",
                                     .weights = "0.1, 0.1, 1.0, 1.0",
                                     .matches_beginnings = false,
                                     .cjk_name = "observations_cjk_fts",
                                     .cjk_weights = "1.0, 1.0"};

namespace {

// Rows that have a word are counted so far, and beyond it judged by how close together these are.
constexpr std::int64_t counted_rows = 200;

struct CountedWord {
  std::string term;
  std::int64_t rows;
  double weight;
};

class Finder {
 public:
  Finder(db::Connection& db, const TextTable& table, const TextQuery& query, std::int64_t wanted)
      : db_(db),
        table_(table),
        query_(query),
        wanted_(wanted),
        required_(query.required.empty() ? "" : fmt::format("{} AND ", query.required)) {}

  TextMatches find() {
    if (fts::has_syntax(query_.text)) {
      const std::string expression = fts::expression(db_, query_.text, query_.stopwords);
      if (!expression.empty())
        rank(table_.name, fmt::format("bm25({}, {})", table_.name, table_.weights),
             fmt::format("{}({})", required_, expression));
    } else {
      find_words();
    }
    if (const auto expression = fts::cjk_expression(query_.text)) {
      rank(table_.cjk_name, fmt::format("bm25({}, {})", table_.cjk_name, table_.cjk_weights),
           *expression);
    }
    std::ranges::stable_sort(found_.best, {}, &TextMatch::score);
    return std::move(found_);
  }

 private:
  void find_words() {
    std::vector<CountedWord> words = count_words();
    if (words.empty()) return;
    std::ranges::stable_sort(words, {}, &CountedWord::rows);
    // Looking at 300 to 1000 rows of 50,000, or at a few thousand, the right one came first equally
    // often, and 2 in 100 times less often than among all.
    const std::int64_t fewest_rows = 2 * wanted_;
    const std::int64_t most_rows = 6 * wanted_;
    const std::size_t given = words.size();
    // What one row in five has tells next to nothing beside other words: "de" and "que", too.
    while (words.size() > 2 && words.back().rows > std::max(most_rows, all_rows_ / 5))
      words.pop_back();

    std::vector<std::string> rarest;
    std::int64_t rows = 0;
    for (const CountedWord& word : words) {
      if (rows >= fewest_rows && rows + word.rows > most_rows) break;
      rarest.push_back(word.term);
      rows += word.rows;
    }
    found_.are_all = rarest.size() == given;

    // The words that decide which rows are looked at stand first, and weigh nothing there.
    std::vector<double> weights(rarest.size() + (required_.empty() ? 0 : 1), 0.0);
    std::vector<std::string> all;
    for (const CountedWord& word : words) {
      all.push_back(word.term);
      weights.push_back(word.weight);
    }
    rank(table_.name, fmt::format("relevance({}, ?5, ?4, {})", table_.name, table_.weights),
         fmt::format("{}({}) AND ({})", required_, fmt::join(rarest, " OR "),
                     fmt::join(all, " OR ")),
         db::phrase_weights(weights));
  }

  std::vector<CountedWord> count_words() {
    all_rows_ = query_.required.empty() ? rows_up_to(query_.last_row) : count(query_.required);
    std::vector<CountedWord> words;
    for (const std::string& word : fts::words(query_.text, query_.stopwords)) {
      std::string term = fmt::format("\"{}\"", word);
      if (const SearchWord compared(word); table_.matches_beginnings && compared.is_beginning)
        term = fmt::format("\"{}\"*", compared.text);
      if (std::ranges::count(words, term, &CountedWord::term) > 0) continue;
      const auto rows = count(required_ + term);
      if (rows == 0) continue;
      // As BM25 has it, but even a word that most rows have tells something.
      const double others = static_cast<double>(std::max<std::int64_t>(0, all_rows_ - rows));
      const double weight = std::log(1 + (others + 0.5) / (static_cast<double>(rows) + 0.5));
      words.push_back({std::move(term), rows, weight});
    }
    return words;
  }

  std::int64_t count(std::string_view expression) {
    const std::string statement = fmt::format(
        "SELECT COUNT(*), MAX(rowid) FROM (SELECT rowid FROM {0} WHERE {0} MATCH ?1"
        " AND rowid BETWEEN ?2 AND ?3 LIMIT ?4)",
        table_.name);
    db::Rows rows =
        db_.query(statement, expression, query_.first_row, query_.last_row, counted_rows);
    rows.next();
    const auto count = rows.row().get<std::int64_t>(0);
    if (count < counted_rows) return count;
    return count * rows_up_to(query_.last_row) / rows_up_to(rows.row().get<std::int64_t>(1));
  }

  std::int64_t rows_up_to(std::int64_t row) const { return row - query_.first_row + 1; }

  template <class... More>
  void rank(std::string_view table, std::string_view ranking, const std::string& expression,
            const More&... more) {
    const std::string statement = fmt::format(
        "SELECT rowid, {1} AS score FROM {0} WHERE {0} MATCH ?1 AND rowid BETWEEN ?2 AND ?3"
        " ORDER BY score LIMIT ?4",
        table, ranking);
    std::int64_t count = 0;
    for (const db::Row& row :
         db_.query(statement, expression, query_.first_row, query_.last_row, wanted_, more...)) {
      add({row.get<std::int64_t>(0), row.get<double>(1)});
      ++count;
    }
    found_.are_all &= count < wanted_;
  }

  // A text in two scripts has words in both tables.
  void add(const TextMatch& match) {
    const auto [known, is_new] = places_.try_emplace(match.row, found_.best.size());
    if (is_new)
      found_.best.push_back(match);
    else
      found_.best[known->second].score += match.score;
  }

  db::Connection& db_;
  const TextTable& table_;
  const TextQuery& query_;
  const std::int64_t wanted_;
  const std::string required_;
  std::int64_t all_rows_ = 0;

  TextMatches found_;
  std::unordered_map<std::int64_t, std::size_t> places_;  // of rows among them
};

}  // namespace

TextMatches find_text(db::Connection& db, const TextTable& table, const TextQuery& query,
                      std::int64_t wanted) {
  return Finder(db, table, query, wanted).find();
}

}  // namespace orvane
