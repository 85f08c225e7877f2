// What decides about people, where projects are and what was purged must not live in one file that a bad disk may
// damage: strangers would be let in, and what is gone would come back. A copy of those small tables lies in `db.kept`,
// beside the folder of the database. It is written anew after each change of them, and a database that begins empty
// takes it over. Backups don't hold it: whoever restores one compares it with this (care/endings.h).
#pragma once

#include <filesystem>

#include "base/sqlite.h"

namespace orvane {

class KeptTables {
 public:
  explicit KeptTables(const std::filesystem::path& database);

  // Into a new database, as far as both have the columns, before anybody looks at it. Throws when there is a copy that
  // can't be read: then nobody knows who may come in.
  void take_over(db::Connection& empty) const;
  // Notes from now on when one of the tables changes. For the connection that writes.
  void watch(db::Connection& writer) const;
  // Outside of a transaction. Does nothing when nothing has changed. A failure is logged, and the next call tries again.
  void save(db::Connection& writer);

  const std::filesystem::path& file() const { return file_; }

 private:
  const std::filesystem::path file_;
  bool has_failed_ = false;
};

}  // namespace orvane
