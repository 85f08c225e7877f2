/*
 * Keeps one answer per part of a run and gives back the unbroken beginning of them. The number of
 * answers from `load` is thus also the index of the first part that is still open, under which
 * `keep` stores the next one.
 */
#include "store/learning/bootstrap_progress.h"

namespace orvane::bootstrap_progress {

std::vector<Answer> load(db::Connection& db, std::string_view run) {
  std::vector<Answer> answers;
  for (const db::Row& row :
       db.query("SELECT chunk_index, pages_json, rationale FROM bootstrap_chunk_progress"
                " WHERE fingerprint = ?1 ORDER BY chunk_index",
                run)) {
    // Parts count from 0, so the number of answers so far is the index expected next. Rows 0, 1
    // and 3 give two answers; row 3 stays in the table.
    if (row.get<std::int64_t>(0) != static_cast<std::int64_t>(answers.size())) break;
    answers.push_back({row.get<std::string>(1), row.get<std::string>(2)});
  }
  return answers;
}

// A part that is answered again replaces its row and gets a new time, which `forget_before` goes
// by.
void keep(db::Connection& db, std::string_view run, std::int64_t part, const Answer& answer,
          Micros now) {
  db.run(
      "INSERT OR REPLACE INTO bootstrap_chunk_progress"
      " (fingerprint, chunk_index, pages_json, rationale, created_at) VALUES (?1, ?2, ?3, ?4, ?5)",
      run, part, answer.pages_json, answer.rationale, now);
}

void clear(db::Connection& db, std::string_view run) {
  db.run("DELETE FROM bootstrap_chunk_progress WHERE fingerprint = ?1", run);
}

void forget_before(db::Connection& db, Micros time) {
  db.run("DELETE FROM bootstrap_chunk_progress WHERE created_at < ?1", time);
}

}  // namespace orvane::bootstrap_progress
