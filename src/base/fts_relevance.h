// An SQL function that tells how well a row of a full-text table fits a search:
//
//   SELECT rowid, relevance(pages_fts, ?2, 40, 1.0, 2.0) AS score FROM pages_fts
//   WHERE pages_fts MATCH ?1 ORDER BY score LIMIT 40
//
// It ranks as SQLite's own bm25() does, lower being better, but is told what it would find out at a
// cost that grows with the table:
//   ?2   how much each phrase of the expression counts, as bytes (phrase_weights)
//   40   how many rows are wanted: those that cannot be among them come last, in no order
//   then the weights of the columns
// bm25() reads every row that has any of the words before it ranks the first one.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "base/sqlite.h"

namespace orvane::db {

Blob phrase_weights(const std::vector<double>& weights);

// While it lives, the searches of its thread tell it whether a row has much of what was asked at all, whatever other rows have.
// Asking for that afterwards took as long as the search: SQLite looks up each word anew.
class Presence {
 public:
  // `weights` are those of the phrases. One counts in full that is said once in a text of the usual length, and less where that
  // is much longer. `rows` gets the sum of each row that is ranked.
  Presence(std::vector<double> weights, double usual_length, std::unordered_map<std::int64_t, double>& rows);
  ~Presence();
  Presence(const Presence&) = delete;
  Presence& operator=(const Presence&) = delete;

  // `times` tells how often a row of this length has each of the phrases.
  struct Found {
    std::size_t phrase;
    double times;
  };
  void note(std::int64_t row, const std::vector<Found>& found, double length) const;
  static const Presence* current();

 private:
  const std::vector<double> weights_;
  const double usual_length_;
  std::unordered_map<std::int64_t, double>& rows_;
};

// Each Connection does it when it opens.
void add_relevance_functions(sqlite3* connection);

}  // namespace orvane::db
