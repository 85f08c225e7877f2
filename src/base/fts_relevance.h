// Two SQL functions that tell how well a row of a full-text table fits a search. The first puts rows into order:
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
//
//   SELECT presence(pages_fts, ?2, 400, 1.0, 2.0) FROM pages_fts WHERE pages_fts MATCH ?1 AND rowid = ?3
//
// tells whether the row has much of it at all: the sum of the weights of the phrases that it has. One counts in full
// that is said once in a text of 400 words, and less where that is much longer. Other rows change nothing.
#pragma once

#include <vector>

#include "base/sqlite.h"

namespace orvane::db {

Blob phrase_weights(const std::vector<double>& weights);

// Each Connection does it when it opens.
void add_relevance_functions(sqlite3* connection);

}  // namespace orvane::db
