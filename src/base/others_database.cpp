#include "base/others_database.h"

#include "base/text.h"
#include "base/url.h"

namespace orvane::db {

Connection open_anothers(const std::filesystem::path& file) {
  // A pipe would keep us waiting.
  if (!std::filesystem::is_regular_file(file)) throw Error(0, "the database is no file");
  // While nobody has it open, reading it as usual would make files.
  const bool is_open = std::filesystem::exists(file.native() + "-wal");
  const std::string url = "file:" + text::replace_all(percent_encode(file.native()), "%2F", "/") + "?immutable=1";
  return Connection(is_open ? file : std::filesystem::path(url), Connection::Mode::read_only);
}

}  // namespace orvane::db
