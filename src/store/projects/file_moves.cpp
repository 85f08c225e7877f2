/*
 * Keeps the pending file moves as rows of wiki_moves: add notes one, all reads them back by
 * number, and finish deletes those that are done.
 */
#include "store/projects/file_moves.h"

namespace orvane::file_moves {

// These words are stored in the table and parsed again by all, so changing one makes rows already
// written unreadable.
const record::Names& names_of(Manner) {
  using enum Manner;
  static const record::Names names(
      "Manner", {{place, "place"}, {replace, "replace"}, {join, "join"}, {drop, "drop"}, {forget, "forget"},
                 {events, "events"}});
  return names;
}

void add(db::Connection& db, const Move& move) {
  db.run("INSERT INTO wiki_moves (manner, source, target, mark) VALUES (?1, ?2, ?3, ?4)",
         record::name(move.manner), move.source, move.target, move.mark);
}

std::vector<Move> all(db::Connection& db) {
  std::vector<Move> moves;
  for (const db::Row& row : db.query("SELECT manner, source, target, mark, number FROM wiki_moves ORDER BY number"))
    moves.push_back({record::parse<Manner>(row.get<std::string_view>(0)), row.get<std::string>(1),
                     row.get<std::string>(2), row.get<std::string>(3), row.get<std::int64_t>(4)});
  return moves;
}

void finish(db::Connection& db, std::int64_t last, bool is_history_done) {
  // With `last` 5, rows from 6 on stay, as do the "forget" rows up to 5 unless is_history_done is
  // set.
  db.run("DELETE FROM wiki_moves WHERE number <= ?1 AND (manner <> 'forget' OR ?2)", last, is_history_done);
}

}  // namespace orvane::file_moves
