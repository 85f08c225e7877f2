#include "store/search/text_search.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <ranges>
#include <string>
#include <unordered_map>

#include "base/digest.h"
#include "base/fts_relevance.h"
#include "base/text.h"
#include "core/scripts.h"
#include "store/words/cjk_words.h"
#include "store/words/fts_query.h"

namespace orvane {

// Hyphenated names stand in `title` and `body` as a whole, in the other columns by their parts.
// Only what somebody puts into quotes may need the first two.
const TextTable pages_text = {.name = "pages_fts",
                              .written = "{title body path_search title_parts body_parts tags}",
                              .weights = "0.5, 0.1, 2.0, 5.0, 1.0, 1.0, 0.0, 0.0",
                              .matches_beginnings = true,
                              .rows = "pages",
                              .cjk_name = "pages_cjk_fts",
                              .cjk_weights = "5.0, 1.0, 2.0"};
const TextTable earlier_pages_text = {.name = "earlier_pages_fts",
                                      .written = pages_text.written,
                                      .weights = pages_text.weights,
                                      .matches_beginnings = true,
                                      .rows = "pages",
                                      .cjk_name = "earlier_pages_cjk_fts",
                                      .cjk_weights = pages_text.cjk_weights};
const TextTable observations_text = {.name = "observations_fts",
                                     .written = "{title body title_parts body_parts}",
                                     .weights = "0.1, 0.1, 1.0, 1.0, 0.0",
                                     .matches_beginnings = false,
                                     .rows = "observations",
                                     .cjk_name = "observations_cjk_fts",
                                     .cjk_weights = "1.0, 1.0"};

namespace {

// Rows that have a word are counted so far, and beyond it judged by how close together these are.
constexpr std::int64_t counted_rows = 200;
// The same where each has to be asked about.
constexpr std::int64_t asked_rows = 50;
// The beginning of a log that somebody pasted says what it is about.
constexpr std::size_t most_words = 64;
constexpr std::size_t most_names = 16;  // of several parts
// So many letters are more than a beginning with an ending.
constexpr std::size_t long_word = 8;
// Parts of a name that is asked for in several words, beside the last one.
constexpr std::size_t most_joined = 3;
// Where two words without a blank meet, the last character of one and the first of the other are none. So what fewer
// rows have than what stands beside it is hardly missed.
constexpr double missed_between_words = 0.35;
// Nor is a word that only holds the question together, however few rows are in its language.
constexpr double function_word = 0.2;
// Nobody expects a page with all the words of a log. These are some six rare ones.
constexpr double most_asked = 45;
// Words of a page, counted as often as its columns have them. In a longer text any word may stand by accident.
constexpr int usual_length = 400;
// Not if it is all that was asked for.
constexpr int any_length = 1'000'000'000;
// Who names an error or a setting that so few of a hundred rows have asks about it, whatever else stands beside it.
constexpr std::int64_t few_of_hundred = 3;
// Then enough of them were refused.
constexpr std::int64_t most_looked_at = 50'000;

struct CountedWord {
  std::string term;
  std::int64_t rows;
  double weight;
  double share = 0;  // what a row with it has of the question
};

class Finder {
 public:
  Finder(db::Connection& db, const TextTable& table, const TextQuery& query)
      : db_(db),
        table_(table),
        query_(query),
        is_one_name_(!has_cjk(query.text) && text::trim(query.text).find_first_of(" \t\n") == std::string_view::npos),
        cjk_expression_(fts::cjk_expression(query.text)) {
    first_row_ = edge("ASC");
    last_row_ = edge("DESC");
    all_rows_ = estimate(db_.query(fmt::format("SELECT COUNT(*), MAX(id) FROM"
                                               " (SELECT id FROM {}_docsize ORDER BY id LIMIT ?1)",
                                               table_.name),
                                   counted_rows));
    if (query.project && !narrow_to(fmt::format("project_word:\"{}\"", digest::hex(query.project->bytes))))
      is_project_left_open_ = has_several_projects();
    for (const std::string& filter : query.filters) narrow_to(filter);
    if (fts::has_syntax(query.text, query.stopwords)) {
      expression_ = fts::expression(db, query.text, query.stopwords);
      if (!expression_.empty()) expression_ = fmt::format("{}:({})", table_.written, expression_);
      const bool finds_something = !expression_.empty() && count(expression_) > 0;
      if (finds_something || !fts::is_quotation(query.text, query.stopwords)) return;
      expression_.clear();
    }
    const auto is_written = [&](std::string_view name) { return count(quoted(name)) > 0; };
    const std::string text = fts::names_apart(query.text, is_written);
    count_names(fts::compound_names(text));
    count_words(fts::words(text, query.stopwords));
    for (const std::string& name : fts::program_names(query.text)) {
      const std::int64_t rows = count(quoted(name));
      if (rows > 0 && rows <= std::max(few_of_hundred, few_of_hundred * all_rows_ / 100)) rare_names_.push_back(quoted(name));
    }
  }

  struct Found {
    std::vector<TextMatch> best;
    bool are_all;  // not only the best of many
  };
  Found find(std::int64_t wanted) {
    scores_.clear();
    present_.clear();
    are_all_ = true;
    if (!expression_.empty()) {
      rank(table_.name, table_.weights, among_filtered(expression_), wanted,
           weights_of(among_filtered(expression_)), {});
    }
    if (!words_.empty()) rank_by_words(wanted);
    if (!beside_cjk_.empty()) {
      std::vector<double> weights;
      std::vector<double> shares;
      for (const CountedWord& word : beside_cjk_) {
        weights.push_back(word.weight);
        shares.push_back(word.share);
      }
      rank(table_.cjk_name, table_.cjk_weights, any_of(beside_cjk_), wanted, weights, shares);
    }
    if (cjk_expression_ && !rank_cjk(*cjk_expression_, wanted)) {
      // A whole sentence, which nobody has written like that.
      if (const auto words = fts::cjk_expression(fts::cjk_words(query_.text))) rank_cjk(*words, wanted);
    }
    Found found{.are_all = are_all_};
    for (const auto& [row, score] : scores_) found.best.push_back({row, score});
    std::ranges::sort(found.best, {},
                      [](const TextMatch& match) { return std::pair(match.score, match.row); });
    return found;
  }

  double share(std::int64_t row) const {
    constexpr double half = 0.5;
    const double covered = share_of_words(row);
    if (covered >= half || rare_names_.empty()) return covered;
    const bool has_name = db_.value<bool>(
        fmt::format("SELECT EXISTS (SELECT 1 FROM {0} WHERE {0} MATCH ?1 AND rowid = ?2)", table_.name),
        fmt::to_string(fmt::join(rare_names_, " OR ")), row);
    return has_name ? half : covered;
  }

 private:
  // What somebody wrote as an expression is there as a whole.
  double share_of_words(std::int64_t row) const {
    const double asked = std::min(asked_ - asked_everywhere_ + asked_cjk_, most_asked);
    if (asked <= 0) return 1;
    const auto present = present_.find(row);
    return present == present_.end() ? 0 : std::min(1.0, present->second / asked);
  }

  std::string all_filters() const { return fmt::to_string(fmt::join(filters_, " AND ")); }
  std::string among_filtered(const std::string& expression) const {
    return filters_.empty() ? expression : fmt::format("{} AND ({})", all_filters(), expression);
  }

  // Returns whether the index is asked for it.
  bool narrow_to(const std::string& filter) {
    const std::int64_t rows_before = all_rows_;
    filters_.push_back(filter);
    first_row_ = edge("ASC");
    last_row_ = edge("DESC");
    all_rows_ = count(all_filters());
    // Going through the many rows that have it takes longer than leaving out the others.
    if (all_rows_ <= rows_before / 2 || query_.keeps_secrets) return true;
    filters_.pop_back();
    return false;
  }

  bool has_several_projects() const {
    return db_.value<bool>(fmt::format(
        "SELECT (SELECT MIN(project_id) FROM {0}) IS NOT (SELECT MAX(project_id) FROM {0})", table_.rows));
  }

  // The first or the last row that there is.
  std::int64_t edge(std::string_view order) const {
    const auto row =
        filters_.empty()
            // The lengths of all rows: `SELECT rowid FROM pages_fts` would look for them among all
            // versions.
            ? db_.one<std::int64_t>(fmt::format("SELECT id FROM {}_docsize ORDER BY id {} LIMIT 1",
                                                table_.name, order))
            : db_.one<std::int64_t>(fmt::format("SELECT rowid FROM {0} WHERE {0} MATCH ?1"
                                                " ORDER BY rowid {1} LIMIT 1",
                                                table_.name, order),
                                    all_filters());
    return row.value_or(0);
  }

  std::int64_t rows_up_to(std::int64_t row) const { return row - first_row_ + 1; }

  // How many of the searched rows meet an expression.
  std::int64_t count(const std::string& expression) const {
    const std::string searched = among_filtered(expression);
    if (query_.keeps_secrets) return count_accepted(table_.name, searched);
    if (is_project_left_open_)
      return estimate(
          db_.query(fmt::format("SELECT COUNT(*), MAX(row) FROM (SELECT {0}.rowid AS row FROM {0}"
                                " CROSS JOIN {1} ON {1}.rowid = {0}.rowid AND {1}.project_id = ?5"
                                " WHERE {0} MATCH ?1 AND {0}.rowid BETWEEN ?2 AND ?3 LIMIT ?4)",
                                table_.name, table_.rows),
                    searched, first_row_, last_row_, counted_rows, *query_.project));
    return estimate(
        db_.query(fmt::format("SELECT COUNT(*), MAX(rowid) FROM (SELECT rowid FROM {0}"
                              " WHERE {0} MATCH ?1 AND rowid BETWEEN ?2 AND ?3 LIMIT ?4)",
                              table_.name),
                  searched, first_row_, last_row_, counted_rows));
  }

  std::int64_t count_accepted(std::string_view table, const std::string& expression) const {
    const auto rows = db_.all<std::int64_t>(
        fmt::format("SELECT rowid FROM {0} WHERE {0} MATCH ?1 AND rowid BETWEEN ?2 AND ?3 LIMIT ?4", table),
        expression, first_row_, last_row_, asked_rows);
    const std::int64_t accepted = std::ranges::count_if(rows, query_.accepts);
    if (std::ssize(rows) < asked_rows) return accepted;
    // Further rows may be accepted where none of the first is.
    return std::max<std::int64_t>(1, accepted * rows_up_to(last_row_) / rows_up_to(rows.back()));
  }

  // From the number of the first rows and the last of them.
  std::int64_t estimate(db::Rows rows) const {
    rows.next();
    const auto count = rows.row().get<std::int64_t>(0);
    if (count < counted_rows) return count;
    return count * rows_up_to(last_row_) / rows_up_to(rows.row().get<std::int64_t>(1));
  }

  static std::string any_of(const std::vector<CountedWord>& words) {
    return fmt::to_string(fmt::join(words | std::views::transform(&CountedWord::term), " OR "));
  }

  static std::string quoted(std::string_view word) { return fmt::format("\"{}\"", word); }

  // Their words side by side tell more than the same words anywhere, but of "read-only" or node_modules, which many rows
  // have, hardly more than the parts.
  void count_names(std::vector<std::string> names) {
    names.resize(std::min(names.size(), most_names));
    for (const std::string& name : names)
      if (const std::int64_t rows = count(quoted(name)); rows > 0)
        words_.push_back(
            {.term = quoted(name), .rows = rows, .weight = 2 * weight_of(rows) * std::pow(weight_of(rows) / weight_of(1), 3)});
  }

  void count_words(std::vector<std::string> words) {
    words.resize(std::min(words.size(), most_words));
    // What was said in sessions is long, and asked after the pages.
    const std::size_t joined_words = table_.matches_beginnings ? most_joined : 1;
    const Stopwords function = function_words(fts::words(query_.text, {}));
    std::vector<double> shares;
    for (std::size_t i = 0; i < words.size(); ++i) {
      shares.push_back(count_asked(words[i], function.contains(words[i]) ? function_word : 1, words.size() == 1));
      for (const std::string& other : fts::other_numbers(words[i]))
        if (CountedWord* const found = count_word(quoted(other))) found->share = std::max(found->share, shares[i]);
      asked_ += shares.back();
      // "hot fix" is written "hotfix", and "order state machine" OrderStateMachine. Who wrote them as one has none of
      // them alone.
      std::string joined = words[i];
      double share = shares[i];
      for (std::size_t first = i; first > 0 && i - first < joined_words; --first) {
        joined.insert(0, words[first - 1]);
        share += shares[first - 1];
        if (CountedWord* const name = count_word(quoted(joined), 1 + 0.5 * static_cast<double>(i - first + 1)))
          name->share = std::max(name->share, share);
      }
    }
    std::ranges::stable_sort(words_, {}, &CountedWord::rows);
  }

  // Returns its share in the question.
  double count_asked(const std::string& word, double importance, bool is_alone) {
    const bool is_beginning = table_.matches_beginnings && SearchWord(word).is_beginning;
    CountedWord* const found = count_word(is_beginning ? fts::term(SearchWord(word)) : quoted(word));
    // Sentences without blanks between their words are for the other table.
    if (has_cjk(word)) return 0;
    const std::int64_t rows_beside_cjk = count_beside_cjk(word);
    const double share = importance * share_of(std::max(found ? found->rows : 0, rows_beside_cjk));
    if (rows_beside_cjk > 0) beside_cjk_.back().share = share;
    if (found) {
      found->share += share;
      if (is_beginning) count_whole(word, share, *found, is_alone);
    } else if (rows_beside_cjk == 0) {
      if (CountedWord* const apart = count_apart(word)) apart->share += share;
    }
    return share;
  }

  // "deploying" finds "deployed", but OperationalError is no "operation": a long word counts in full only where it
  // stands as it is, and so does one that is asked for alone. Of shorter ones in a sentence the end tells little.
  void count_whole(const std::string& word, double share, CountedWord& beginning, bool is_alone) {
    const std::int64_t rows = count(quoted(word));
    double more = weight_of(rows) - beginning.weight;
    if (rows > 0 && more <= 0) return;  // no row has another word with this beginning
    // "customer" is not "custom": such a row may have to do with the question.
    beginning.share -= share / 2;
    if (rows == 0) return;
    if (is_alone || word.size() >= long_word) {
      beginning.weight /= 2;
      more += beginning.weight;
    } else {
      more /= 2;
    }
    words_.push_back({.term = quoted(word), .rows = rows, .weight = more, .share = share / 2});
  }

  // A name in a text whose other words have no blanks between them.
  std::int64_t count_beside_cjk(std::string_view word) {
    const std::int64_t rows = count_accepted(table_.cjk_name, quoted(word));
    if (rows > 0) beside_cjk_.push_back({.term = quoted(word), .rows = rows, .weight = weight_of(rows)});
    return rows;
  }

  // Nothing if none of the searched rows has it. Valid until the next one.
  CountedWord* count_word(std::string term, double factor = 1) {
    if (const auto known = std::ranges::find(words_, term, &CountedWord::term); known != words_.end()) return &*known;
    const std::int64_t rows = count(term);
    if (rows == 0) return nullptr;
    return &words_.emplace_back(CountedWord{.term = std::move(term), .rows = rows, .weight = factor * weight_of(rows)});
  }

  // As BM25 has it, but even a word that most rows have tells something.
  double weight_of(std::int64_t rows) const { return rarity(rows, all_rows_); }
  // The few pages of a young wiki don't tell which words are rare.
  double share_of(std::int64_t rows) const { return rarity(rows, all_rows_ + 100); }
  static double rarity(std::int64_t rows, std::int64_t all_rows) {
    const double others = static_cast<double>(std::max<std::int64_t>(0, all_rows - rows));
    return std::log(1 + (others + 0.5) / (static_cast<double>(rows) + 0.5));
  }

  // Of each phrase in an expression. Those of the filters weigh nothing.
  std::vector<double> weights_of(const std::string& expression) const {
    std::vector<double> weights;
    const std::size_t filters = fts::phrases(all_filters()).size();
    for (const std::string& phrase : fts::phrases(expression))
      weights.push_back(weights.size() < filters
                            ? 0
                            : weight_of(count(fmt::format("{}:({})", table_.written, phrase))));
    return weights;
  }

  // A word that nobody has written may stand there as two: "email" as "e-mail".
  CountedWord* count_apart(std::string_view word) {
    constexpr std::size_t longest_word = 20;
    if (word.size() > longest_word) return nullptr;
    std::string_view end = word;
    text::next_code_point(end);
    while (!end.empty()) {
      const std::string_view begin = word.substr(0, word.size() - end.size());
      if (CountedWord* const found = count_word(fmt::format("\"{} {}\"", begin, end))) return found;
      text::next_code_point(end);
    }
    return nullptr;
  }

  void rank_by_words(std::int64_t wanted) {
    // Looking at 300 to 1000 rows of 50,000, or at a few thousand, the right one came first equally
    // often, and 2 in 100 times less often than among all.
    const std::int64_t fewest_rows = std::max<std::int64_t>(300, 2 * wanted);
    const std::int64_t most_rows = 3 * fewest_rows;
    std::vector<std::string> rarest;
    std::int64_t rows = 0;
    for (const CountedWord& word : words_) {
      if (rows >= fewest_rows && rows + word.rows > most_rows) break;
      rarest.push_back(word.term);
      rows += word.rows;
    }
    are_all_ = rarest.size() == words_.size();

    // The terms that decide which rows are looked at stand first, and weigh nothing there.
    std::vector<double> weights(rarest.size() + fts::phrases(all_filters()).size(), 0.0);
    std::vector<double> shares = weights;
    std::vector<std::string> ranked;
    asked_everywhere_ = 0;
    for (const CountedWord& word : words_) {
      // What one row in five has tells next to nothing beside other words: "de" and "que", too.
      if (ranked.size() >= 2 && word.rows > std::max(most_rows, all_rows_ / 5)) {
        asked_everywhere_ += word.share;
        continue;
      }
      ranked.push_back(word.term);
      weights.push_back(word.weight);
      shares.push_back(word.share);
    }
    rank(table_.name, table_.weights,
         among_filtered(
             fmt::format("({}) AND ({})", fmt::join(rarest, " OR "), fmt::join(ranked, " OR "))),
         wanted, weights, shares);
  }

  bool rank_cjk(const std::string& expression, std::int64_t wanted) {
    const std::vector<std::string> phrases = fts::phrases(expression);
    std::vector<std::int64_t> rows;
    std::vector<double> weights;
    for (const std::string& phrase : phrases) {
      // This table does not know the projects.
      rows.push_back(count_accepted(table_.cjk_name, phrase));
      weights.push_back(weight_of(rows.back()));
    }
    std::vector<double> shares;
    asked_cjk_ = 0;
    for (std::size_t i = 0; i < phrases.size(); ++i) {
      const bool is_between_words = i > 0 && i + 1 < phrases.size() && rows[i] < std::min(rows[i - 1], rows[i + 1]) &&
                                    overlap(phrases[i - 1], phrases[i]) && overlap(phrases[i], phrases[i + 1]);
      shares.push_back(share_of(rows[i]) * (rows[i] == 0 || is_between_words ? missed_between_words : 1));
      asked_cjk_ += shares.back();
    }
    return rank(table_.cjk_name, table_.cjk_weights, expression, wanted, weights, shares);
  }

  // Whether one, in quotes, begins with the character that ends the other.
  static bool overlap(std::string_view one, std::string_view next) {
    constexpr std::size_t character = 3;  // in bytes, as nearly all of these scripts
    return one.size() > character + 1 && next.size() > character + 1 &&
           one.substr(one.size() - character - 1, character) == next.substr(1, character);
  }

  // A text in two scripts has words in both tables. Returns whether this one has any.
  bool rank(std::string_view table, std::string_view columns, const std::string& expression,
            std::int64_t wanted, const std::vector<double>& weights, const std::vector<double>& shares) {
    const db::Presence presence(shares, is_one_name_ ? any_length : usual_length, present_);
    const std::string statement = fmt::format(
        "SELECT rowid, relevance({0}, ?5, ?4, {1}) AS score FROM {0}"
        " WHERE {0} MATCH ?1 AND rowid BETWEEN ?2 AND ?3 ORDER BY score LIMIT ?4",
        table, columns);
    std::int64_t count = 0;
    for (const db::Row& row :
         db_.query(statement, expression, first_row_, last_row_, wanted, db::phrase_weights(weights))) {
      scores_[row.get<std::int64_t>(0)] += row.get<double>(1);
      ++count;
    }
    are_all_ &= count < wanted;
    return count > 0;
  }

  db::Connection& db_;
  const TextTable& table_;
  const TextQuery& query_;
  const bool is_one_name_;  // alone, maybe of several parts

  std::vector<std::string> filters_;  // what all rows must have
  bool is_project_left_open_ = false;  // most rows are the project's
  std::int64_t first_row_ = 0;
  std::int64_t last_row_ = 0;
  std::int64_t all_rows_ = 0;  // about so many between them

  // What to look for: an expression that somebody wrote, or words, the rarest first.
  std::string expression_;
  std::vector<CountedWord> words_;
  double asked_ = 0;  // by all words, also those that no row has
  double asked_everywhere_ = 0;  // by those that most rows have, and that are not looked for
  std::vector<std::string> rare_names_;  // as terms
  const std::optional<std::string> cjk_expression_;
  double asked_cjk_ = 0;
  std::vector<CountedWord> beside_cjk_;  // names among them

  std::unordered_map<std::int64_t, double> scores_;
  std::unordered_map<std::int64_t, double> present_;  // of what was asked
  bool are_all_ = true;
};

}  // namespace

std::vector<TextMatch> find_text(db::Connection& db, const TextTable& table, const TextQuery& query) {
  Finder finder(db, table, query);
  std::vector<TextMatch> accepted;
  // Usually the first look is enough. Where few matches are accepted, it takes longer ones.
  for (std::int64_t looked_at = query.wanted; looked_at < most_looked_at; looked_at *= 8) {
    accepted.clear();
    const Finder::Found found = finder.find(looked_at);
    for (const TextMatch& match : found.best) {
      if (query.accepts(match.row)) accepted.push_back(match);
      if (std::ssize(accepted) == query.wanted) break;
    }
    if (found.are_all || std::ssize(accepted) >= query.enough) break;
  }
  for (TextMatch& match : accepted) match.share = finder.share(match.row);
  return accepted;
}

}  // namespace orvane
