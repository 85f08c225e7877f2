// Finds the rows of a full-text table that fit a text best, in a time that depends little on the
// size of the table.
//
// Most questions hold a word that a third of all rows have. Ranking those takes a hundred times as
// long as finding them, for the same rows at the top. So only rows with one of the rarest words are
// looked at; the other words help to rank them.
//
// How rare a word is, is counted among the rows that are searched. Other projects often use it for something
// else, and nobody must learn from the order of their own pages what stands in those of others.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "store/words/stopwords.h"

namespace orvane {

struct TextTable {
  std::string_view name;
  // The columns with what people wrote. The others hold words of our own, for filters: no single word can meet
  // them, and expressions are kept away from them.
  std::string_view written;
  std::string_view weights;   // of all columns
  bool matches_beginnings;    // of words, see core/match_snippet.h; wants an index for them
  std::string_view rows;      // the table whose words these are
  std::string_view cjk_name;  // the table for the scripts that this one cannot split
  std::string_view cjk_weights;
};
extern const TextTable pages_text;          // as they are now
extern const TextTable earlier_pages_text;  // former versions
extern const TextTable observations_text;

struct TextQuery {
  std::string_view text;
  const Stopwords& stopwords;
  std::optional<Uuid> project{};  // to look in; else all of them
  // What all rows that `accepts` takes have, as expressions for the table.
  std::vector<std::string> filters{};
  // Leaves out rows that nobody should get, such as old versions and those of other projects.
  std::function<bool(std::int64_t row)> accepts;
  // Whether rows that it refuses are somebody's secret: then only those that it accepts are counted.
  bool keeps_secrets = false;
  std::int64_t wanted;
  std::int64_t enough = wanted;  // with so many, no further rows are looked at
};

struct TextMatch {
  std::int64_t row;
  double score;  // lower is better, and never above zero
  // How much of the question it has, from 0 to 1. Each word counts the more the fewer rows have
  // it, and most where none has. Half of it counts for another one that begins alike, and little for one that is said
  // once in a long text.
  double share = 0;
};

// What has less of a question has its words by accident. Tried on 1,300 questions with their answers, of which none is
// lost, and on 700 that nothing answers, in wikis of 14 to 500 pages and four languages.
constexpr double least_share = 0.185;

// The best first.
std::vector<TextMatch> find_text(db::Connection& db, const TextTable& table, const TextQuery& query);

}  // namespace orvane
