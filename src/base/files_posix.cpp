/*
 * Reads, writes, flushes and identifies files through POSIX descriptors, and passes most failures
 * on as std::system_error with the code from errno. Both ways of replacing a file meet in install,
 * which has Directory write a temporary file and rename it over the old one. Directory looks names
 * up relative to its open descriptor, so its operations stay in that directory even when its path
 * changes meanwhile. What root creates is handed to the owner of the directory around it.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <system_error>

#include "base/descriptor_posix.h"
#include "base/files.h"
#include "base/uuid.h"

namespace orvane::files {
namespace {

// Takes the code from errno, so it must come right after the failed call: another system call in
// between could change what callers tell their cases apart by.
[[noreturn]] void fail(const std::filesystem::path& path) {
  throw std::system_error(errno, std::generic_category(), path.string());
}

std::string read_all(const Descriptor& file, const std::filesystem::path& path,
                     std::size_t most = std::string::npos) {
  std::string content;
  struct stat status {};
  if (::fstat(file.number(), &status) == 0 && status.st_size > 0)
    content.reserve(std::min(static_cast<std::size_t>(status.st_size), most));
  char buffer[64 * 1024];
  for (;;) {
    // With most = 100000 the first read asks for 65536 bytes and, if it gets them, the second for
    // 34464. The third asks for 0, gets 0, and so ends like the end of the file.
    const ssize_t size =
        ::read(file.number(), buffer, std::min(sizeof buffer, most - content.size()));
    if (size == 0) return content;
    if (size > 0) content.append(buffer, static_cast<std::size_t>(size));
    else if (errno != EINTR) fail(path);
  }
}

void write_all(const Descriptor& file, std::string_view content, const std::filesystem::path& path) {
  while (!content.empty()) {
    const ssize_t size = ::write(file.number(), content.data(), content.size());
    if (size >= 0) content.remove_prefix(static_cast<std::size_t>(size));
    else if (errno != EINTR) fail(path);
  }
}

// Only for what is new, and so nobody else's.
void give_to_owner(int directory, int created) {
  // Works on descriptors instead of paths, so the new owner goes to what was opened, whatever
  // stands under its name by now. Without root's rights nothing changes.
  struct stat around {};
  if (::geteuid() == 0 && ::fstat(directory, &around) == 0 && around.st_uid != 0 &&
      ::fchown(created, around.st_uid, around.st_gid) != 0) {
    // Then it stays root's, as it would be without us.
  }
}

std::filesystem::path directory_of(const std::filesystem::path& path) {
  return path.has_parent_path() ? path.parent_path() : ".";
}

// Writes the content beside the file and moves it there, if that is still wanted then.
bool install(const std::filesystem::path& path, std::string_view content,
             std::filesystem::perms mode, const std::function<bool()>& is_wanted) {
  create_private_directories(directory_of(path));
  const Directory directory(directory_of(path));
  const std::string name = path.filename();
  // It must stand in the same directory, since a rename can't cross file systems. The UUID keeps
  // two processes that replace one file from sharing a temporary name.
  const std::string beside = "." + name + "." + Uuid::generate().text() + ".tmp";
  directory.write_new(beside, content, mode);
  try {
    directory.share_owner(beside, path);
    // Asked as late as possible: the slow part, writing and fsync, is over, and only the rename
    // follows.
    const bool wanted = is_wanted();
    if (wanted) directory.rename(beside, directory, name);
    else directory.remove(beside);
    directory.flush();
    return wanted;
  } catch (...) {
    // If the rename succeeded and the flush failed, this name is already gone. remove answers that
    // with false instead of throwing, so the first error reaches the caller.
    directory.remove(beside);
    throw;
  }
}

// Climbs to the nearest directory that exists and makes the missing ones on the way back: for
// "a/b" with neither there, it goes up to "a" and then "", where it ends, and makes "a" before
// "b". The umask still applies: 0777 under 022 gives 0755.
void create_directories(const std::filesystem::path& path, mode_t mode) {
  if (path.empty() || std::filesystem::is_directory(path)) return;
  create_directories(path.parent_path(), mode);
  if (::mkdir(path.c_str(), mode) != 0) {
    // Another process may have made it since the check above. A "/" at the end leads here too: for
    // a new "a/b/" the parent is "a/b", which has just been made.
    if (errno == EEXIST && std::filesystem::is_directory(path)) return;
    errno = errno == EEXIST ? ENOTDIR : errno;
    fail(path);
  }
  if (::geteuid() == 0)
    give_to_owner(Descriptor(directory_of(path), O_RDONLY | O_DIRECTORY).number(),
                  Descriptor(path, O_RDONLY | O_DIRECTORY | O_NOFOLLOW).number());
  Directory(directory_of(path)).flush();
}

}  // namespace

void create_private_directories(const std::filesystem::path& path) { create_directories(path, 0700); }

void create_directories(const std::filesystem::path& path) { create_directories(path, 0777); }

bool create_private_file(const std::filesystem::path& path) {
  const Descriptor file(path, O_WRONLY | O_CREAT | O_EXCL, 0600);
  if (!file && errno != EEXIST) fail(path);
  if (file && ::geteuid() == 0)
    give_to_owner(Descriptor(directory_of(path), O_RDONLY | O_DIRECTORY).number(), file.number());
  return static_cast<bool>(file);
}

std::string read(const std::filesystem::path& path) {
  const Descriptor file(path, O_RDONLY);
  if (!file) fail(path);
  return read_all(file, path);
}

std::optional<std::string> read_if_exists(const std::filesystem::path& path) {
  const Descriptor file(path, O_RDONLY);
  if (file) return read_all(file, path);
  if (errno == ENOENT || errno == ENOTDIR) return std::nullopt;
  fail(path);
}

void replace(const std::filesystem::path& path, std::string_view content,
             std::filesystem::perms mode) {
  std::error_code unknown;
  const std::filesystem::file_status old = std::filesystem::status(path, unknown);
  install(path, content, exists(old) ? old.permissions() : mode, [] { return true; });
}

bool replace_if_still(const std::filesystem::path& path, const std::optional<std::string>& old,
                      std::string_view content, std::filesystem::perms mode) {
  if (old && ::access(path.c_str(), W_OK) != 0) fail(path);
  try {
    // Without a value in `old` this holds only while there is no file; an empty file already
    // differs from that.
    return install(path, content, mode, [&] { return read_if_exists(path) == old; });
  } catch (const std::system_error& error) {
    if (error.code() != std::errc::device_or_resource_busy) throw;
  }
  // A mount of its own, as containers share single files: nothing else can take its place.
  const Descriptor file(path, O_WRONLY);
  if (!file) fail(path);
  if (read_if_exists(path) != old) return false;
  write_all(file, content, path);
  // Writing began at the start of the file, so a longer old text leaves its tail: with 10 old
  // bytes and 4 new ones, 6 would remain without this cut.
  if (::ftruncate(file.number(), static_cast<off_t>(content.size())) != 0 || ::fsync(file.number()) != 0)
    fail(path);
  return true;
}

void flush(const std::filesystem::path& path) {
  const Descriptor file(path, O_RDONLY);
  if (!file || ::fsync(file.number()) != 0) fail(path);
  Directory(directory_of(path)).flush();
}

void flush_tree(const std::filesystem::path& directory) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(directory)) {
    if (entry.is_directory()) Directory(entry.path()).flush();
    // is_regular_file looks through links, so a link needs its own check: the file it leads to may
    // stand outside the tree.
    if (!entry.is_regular_file() || entry.is_symlink()) continue;
    const Descriptor file(entry.path(), O_RDONLY);
    if (!file || ::fsync(file.number()) != 0) fail(entry.path());
  }
  Directory(directory).flush();
}

void append(const std::filesystem::path& path, std::string_view content) {
  create_private_directories(directory_of(path));
  Directory(directory_of(path)).append(path.filename(), content);
}

std::optional<Fingerprint> fingerprint(const std::filesystem::path& path) {
  struct stat status {};
  if (::lstat(path.c_str(), &status) != 0) {
    if (errno == ENOENT || errno == ENOTDIR) return std::nullopt;
    fail(path);
  }
  return Fingerprint{status.st_size,
                     status.st_mtim.tv_sec,
                     status.st_mtim.tv_nsec,
                     static_cast<std::int64_t>(status.st_ino),
                     status.st_ctim.tv_sec,
                     status.st_ctim.tv_nsec};
}

std::optional<FileId> file_at(const std::filesystem::path& path) {
  struct stat status {};
  if (::stat(path.c_str(), &status) != 0) return std::nullopt;
  return FileId{status.st_dev, status.st_ino};
}

std::optional<SharedFile> SharedFile::open(const std::filesystem::path& path) {
  // The object owns the descriptor from here on, so it is closed also when the name turns out to
  // be a pipe or a directory.
  SharedFile file(::open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
  struct stat status {};
  const bool is_file = file.descriptor_ >= 0 && ::fstat(file.descriptor_, &status) == 0 &&
                       S_ISREG(status.st_mode);
  return is_file ? std::optional(std::move(file)) : std::nullopt;
}

SharedFile::~SharedFile() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

std::uint64_t SharedFile::size() const {
  struct stat status {};
  return ::fstat(descriptor_, &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
}

std::string SharedFile::read(std::uint64_t offset, std::size_t most) const {
  const std::uint64_t end = size();
  // With 8 bytes in the file, offset 5 and most = 10 this makes room for 3 bytes, and from offset
  // 8 on for none. Comparing first keeps the unsigned subtraction from wrapping around.
  std::string content(offset < end ? std::min<std::uint64_t>(end - offset, most) : 0, '\0');
  std::size_t done = 0;
  while (done < content.size()) {
    const ssize_t size = ::pread(descriptor_, content.data() + done, content.size() - done,
                                 static_cast<off_t>(offset + done));
    if (size > 0) done += static_cast<std::size_t>(size);
    else if (size == 0 || errno != EINTR) break;
  }
  // The file may have been cut off since its size was taken; what was not read must not remain as
  // zero bytes.
  content.resize(done);
  return content;
}

// --- Inside a directory --------------------------------------------------------------------------

Directory::Directory(const std::filesystem::path& path)
    : Directory(path, ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  // The delegated constructor has finished by now, so this throw runs the destructor, which
  // therefore has to expect a negative descriptor.
  if (descriptor_ < 0) fail(path);
}

Directory::~Directory() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

Kind Directory::kind(const std::string& name) const {
  struct stat status {};
  if (::fstatat(descriptor_, name.c_str(), &status, AT_SYMLINK_NOFOLLOW) != 0) {
    if (errno == ENOENT || errno == ENAMETOOLONG) return Kind::missing;
    fail(path_ / name);
  }
  switch (status.st_mode & S_IFMT) {
    case S_IFREG: return Kind::file;
    case S_IFDIR: return Kind::directory;
    case S_IFLNK: return Kind::link;
    default: return Kind::other;
  }
}

std::optional<Directory> Directory::open(const std::string& name) const {
  const int descriptor =
      ::openat(descriptor_, name.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (descriptor >= 0) return Directory(path_ / name, descriptor);
  if (errno == ENOENT || errno == ENOTDIR || errno == ELOOP) return std::nullopt;
  fail(path_ / name);
}

void Directory::create_directory(const std::string& name) const {
  if (::mkdirat(descriptor_, name.c_str(), 0700) != 0) {
    if (errno == EEXIST) return;
    fail(path_ / name);
  }
  give_to_owner(descriptor_,
                Descriptor(descriptor_, name.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW).number());
  flush();
}

std::optional<std::string> Directory::read(const std::string& name, std::size_t most) const {
  // O_NONBLOCK: somebody's pipe must not make us wait.
  const Descriptor file(descriptor_, name.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  struct stat status {};
  const bool is_directory =
      file && ::fstat(file.number(), &status) == 0 && S_ISDIR(status.st_mode);
  if (file && !is_directory) return read_all(file, path_ / name, most);
  if (is_directory || errno == ENOENT || errno == ENAMETOOLONG) return std::nullopt;
  fail(path_ / name);
}

void Directory::write_new(const std::string& name, std::string_view content,
                          std::filesystem::perms mode) const {
  const std::filesystem::path path = path_ / name;
  const bool like_others = mode == std::filesystem::perms::unknown;
  // O_EXCL refuses a name that is taken, so the clean-up below does not cost an older file its
  // name. The file stays at 0600 while it is written, and fchmod then sets the exact mode,
  // untouched by the umask. With perms::unknown it has 0666 less the umask from the start.
  const Descriptor file(descriptor_, name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW,
                        like_others ? 0666 : 0600);
  if (!file) fail(path);
  give_to_owner(descriptor_, file.number());
  try {
    write_all(file, content, path);
    // On the disk before it gets its final name: else a power cut could leave an empty file there.
    if ((!like_others && ::fchmod(file.number(), static_cast<mode_t>(mode)) != 0) ||
        ::fsync(file.number()) != 0)
      fail(path);
  } catch (...) {
    ::unlinkat(descriptor_, name.c_str(), 0);
    throw;
  }
}

void Directory::share_owner(const std::string& name, const std::filesystem::path& other) const {
  struct stat status {};
  if (::stat(other.c_str(), &status) != 0) return;
  const auto give_to = [&](uid_t owner) {
    return ::fchownat(descriptor_, name.c_str(), owner, status.st_gid, AT_SYMLINK_NOFOLLOW) == 0;
  };
  // Giving a file to another user usually takes root's rights, while its owner may choose among
  // their own groups. The second try therefore passes -1, which keeps the owner and changes the
  // group alone; if that fails too, the file stays as it is.
  if (!give_to(status.st_uid)) give_to(static_cast<uid_t>(-1));
}

void Directory::append(const std::string& name, std::string_view content) const {
  const std::filesystem::path path = path_ / name;
  const Descriptor file(descriptor_, name.c_str(),
                        O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW | O_NONBLOCK, 0600);
  struct stat status {};
  struct stat around {};
  if (!file || ::fstat(file.number(), &status) != 0 || ::fstat(descriptor_, &around) != 0)
    fail(path);
  // The directory's owner counts as well, because give_to_owner may have handed the file to them.
  // In a /tmp that belongs to root, user 1000 is thus refused a file of user 1001.
  const bool is_trusted = status.st_uid == ::geteuid() || status.st_uid == around.st_uid;
  if (!S_ISREG(status.st_mode) || !is_trusted) {
    errno = EACCES;
    fail(path);
  }
  // Empty and with a single name is treated as new. A file with a second hard link may also stand
  // elsewhere, so it keeps its owner.
  if (status.st_size == 0 && status.st_nlink == 1) give_to_owner(descriptor_, file.number());
  write_all(file, content, path);
}

bool Directory::link(const std::string& name, const std::string& new_name) const {
  return ::linkat(descriptor_, name.c_str(), descriptor_, new_name.c_str(), 0) == 0;
}

void Directory::rename(const std::string& name, const Directory& target,
                       const std::string& new_name) const {
  // Replaces an existing file in one step. install relies on this: whoever opens the name gets
  // either the old content or the new.
  if (::renameat(descriptor_, name.c_str(), target.descriptor_, new_name.c_str()) != 0)
    fail(target.path_ / new_name);
}

bool Directory::remove(const std::string& name) const {
  if (::unlinkat(descriptor_, name.c_str(), 0) == 0) return true;
  if (errno == ENOENT) return false;
  fail(path_ / name);
}

void Directory::flush() const {
  // Some file systems know no such thing for directories.
  if (::fsync(descriptor_) != 0 && errno != EINVAL && errno != ENOTSUP) fail(path_);
}

}  // namespace orvane::files
