// Which files of the wiki have to follow their rows. The rows decide: the transaction that moves, joins or purges them
// notes here what that means for the files, and whoever changed them does it right away (Wiki::relocate). After a kill
// the next start does it, before anybody looks at the files.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"

namespace orvane::file_moves {

enum class Manner {
  place,    // gets there; what another file says there already is kept beside it, in "recovered/"
  replace,  // takes the place of the other's
  join,     // its text gets below the other's
  drop,     // goes: the other says the same
  forget,   // goes, and from the history too. A name "*" in the path stands for any
  events,   // what the ledgers of a project tell of the events in `mark` goes, or into those of another
};
const record::Names& names_of(Manner);

struct Move {
  Manner manner;
  std::string source;  // a file or a folder, as wiki::Files names it
  std::string target{};
  std::string mark{};  // see `joined_page`, and `sessions::events_in`
  std::int64_t number = 0;
};

void add(db::Connection& db, const Move& move);
// In their order.
std::vector<Move> all(db::Connection& db);
// The files are where these moves wanted them, up to the last one. Those that forget stay, until the history has
// forgotten too.
void finish(db::Connection& db, std::int64_t last, bool is_history_done = false);

}  // namespace orvane::file_moves
