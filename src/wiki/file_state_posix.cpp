/*
 * Asks the system about a path and brings the answer into the shape of an entry in git's index, so
 * that two states can be compared without reading the file. `state_of` makes such a state, and
 * `is_as` holds it against an entry noted before.
 */
#include <sys/stat.h>

#include <cerrno>
#include <system_error>

#include "wiki/file_state.h"

namespace orvane::wiki {
namespace {

files::Kind kind_of(mode_t mode) {
  if (S_ISREG(mode)) return files::Kind::file;
  if (S_ISDIR(mode)) return files::Kind::directory;
  return S_ISLNK(mode) ? files::Kind::link : files::Kind::other;
}

git_index_time time_of(const timespec& time) {
  return {static_cast<std::int32_t>(time.tv_sec), static_cast<std::uint32_t>(time.tv_nsec)};
}

}  // namespace

bool FileState::is_as(const git_index_entry& before) const {
  const auto equal = [](const git_index_time& one, const git_index_time& other) {
    return one.seconds == other.seconds && one.nanoseconds == other.nanoseconds;
  };
  // Mode, owner and device play no part: equal times, inode and size are enough.
  return equal(noted.mtime, before.mtime) && equal(noted.ctime, before.ctime) &&
         noted.ino == before.ino && noted.file_size == before.file_size;
}

FileState state_of(const std::filesystem::path& path) {
  struct stat status {};
  if (::lstat(path.c_str(), &status) != 0) {
    // ENOTDIR means that something on the way is no directory, so nothing lies at the path either.
    if (errno == ENOENT || errno == ENOTDIR) return {};
    throw std::system_error(errno, std::generic_category());
  }
  FileState state{.kind = kind_of(status.st_mode),
                  .size = static_cast<std::uint64_t>(status.st_size)};
  // The casts keep the low 32 bits: 4 GiB and 5 bytes give a file_size of 5.
  state.noted = {.ctime = time_of(status.st_ctim),
                 .mtime = time_of(status.st_mtim),
                 .dev = static_cast<std::uint32_t>(status.st_dev),
                 .ino = static_cast<std::uint32_t>(status.st_ino),
                 .mode = status.st_mode & S_IXUSR ? GIT_FILEMODE_BLOB_EXECUTABLE
                                                  : GIT_FILEMODE_BLOB,
                 .uid = status.st_uid,
                 .gid = status.st_gid,
                 .file_size = static_cast<std::uint32_t>(status.st_size)};
  return state;
}

}  // namespace orvane::wiki
