#include "store/snapshot.h"

#include <sqlite3.h>

#include "base/files.h"

namespace orvane {

void copy_database(db::Connection& db, const std::filesystem::path& copy) {
  // A transaction begins with its first look at the data. Without one, each write between two steps
  // would begin the copy anew, and that of a busy server never ended.
  db.value<int>("SELECT COUNT(*) FROM sqlite_schema");
  files::create_private_file(copy);
  db::Connection target(copy, db::Connection::Mode::create);
  sqlite3_backup* const backup = sqlite3_backup_init(target.handle(), "main", db.handle(), "main");
  if (!backup)
    throw db::Error(sqlite3_extended_errcode(target.handle()), sqlite3_errmsg(target.handle()));
  constexpr int all_pages = -1;
  const int copied = sqlite3_backup_step(backup, all_pages);
  const int finished = sqlite3_backup_finish(backup);
  if (copied == SQLITE_DONE && finished == SQLITE_OK) return;
  const int code = finished == SQLITE_OK ? copied : finished;
  throw db::Error(code, sqlite3_errstr(code));
}

}  // namespace orvane
