// What `Directory` does with files that other programs write at the same time.
#include <cerrno>
#include <signal.h>
#include <system_error>
#include <unistd.h>

#include "base/descriptor_posix.h"
#include "base/files.h"
#include "base/uuid.h"

namespace orvane::files {
namespace {

[[noreturn]] void fail(const std::filesystem::path& path) {
  throw std::system_error(errno, std::generic_category(), path.string());
}

// Some network and foreign file systems know plain renames only.
bool is_unsupported() {
  return errno == EINVAL || errno == ENOSYS || errno == ENOTSUP;
}

}  // namespace

bool Directory::move_to_free_name(const std::string& name, const std::string& new_name) const {
  if (::renameat2(descriptor_, name.c_str(), descriptor_, new_name.c_str(), RENAME_NOREPLACE) == 0)
    return true;
  if (is_unsupported() &&
      ::linkat(descriptor_, name.c_str(), descriptor_, new_name.c_str(), 0) == 0)
    return remove(name);
  if (errno == EEXIST || errno == ENOENT) return false;
  fail(path_ / new_name);
}

bool Directory::exchange(const std::string& name, const std::string& other) const {
  if (::renameat2(descriptor_, name.c_str(), descriptor_, other.c_str(), RENAME_EXCHANGE) == 0)
    return true;
  if (errno == ENOENT) return false;
  if (!is_unsupported()) fail(path_ / other);

  // For a moment `other` stands for nothing. What somebody saves there meanwhile is newer than what
  // it stood for.
  const std::string aside = name + "." + Uuid::generate().text().substr(0, 8);
  do {
    if (::renameat(descriptor_, other.c_str(), descriptor_, aside.c_str()) != 0) {
      if (errno == ENOENT) return false;
      fail(path_ / other);
    }
    if (kind(name) == Kind::missing) {
      move_to_free_name(aside, other);
      return false;
    }
  } while (!move_to_free_name(name, other));
  rename(aside, *this, name);
  return true;
}

bool Directory::is_being_written(const std::string& name) const {
  const Descriptor file(descriptor_, name.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  if (!file) return false;
  // The system grants a read lease only while nobody can write. Whoever opens the file in the
  // instant until we give it back waits for that, and we get a signal: one that ends no program.
  ::fcntl(file.number(), F_SETSIG, SIGURG);
  return ::fcntl(file.number(), F_SETLEASE, F_RDLCK) != 0 && errno == EAGAIN;
}

}  // namespace orvane::files
