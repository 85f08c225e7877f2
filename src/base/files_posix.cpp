#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "base/files.h"
#include "base/uuid.h"

namespace orvane::files {
namespace {

[[noreturn]] void fail(const std::filesystem::path& path) {
  throw std::system_error(errno, std::generic_category(), path.string());
}

// An open file, closed at the end of its scope.
class Descriptor {
 public:
  Descriptor(const std::filesystem::path& path, int flags, mode_t mode = 0)
      : number_(::open(path.c_str(), flags | O_CLOEXEC, mode)) {}
  ~Descriptor() {
    if (number_ >= 0) ::close(number_);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;

  explicit operator bool() const { return number_ >= 0; }
  int number() const { return number_; }

 private:
  int number_;
};

std::string read_all(const Descriptor& file, const std::filesystem::path& path) {
  std::string content;
  struct stat status {};
  if (::fstat(file.number(), &status) == 0 && status.st_size > 0)
    content.reserve(static_cast<std::size_t>(status.st_size));
  char buffer[64 * 1024];
  for (;;) {
    const ssize_t size = ::read(file.number(), buffer, sizeof buffer);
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

std::filesystem::path directory_of(const std::filesystem::path& path) {
  return path.has_parent_path() ? path.parent_path() : ".";
}

}  // namespace

void create_private_directories(const std::filesystem::path& path) {
  if (path.empty() || std::filesystem::is_directory(path)) return;
  create_private_directories(path.parent_path());
  if (::mkdir(path.c_str(), 0700) != 0 && !(errno == EEXIST && std::filesystem::is_directory(path))) {
    errno = errno == EEXIST ? ENOTDIR : errno;
    fail(path);
  }
}

void create_private_file(const std::filesystem::path& path) {
  const Descriptor file(path, O_WRONLY | O_CREAT | O_EXCL, 0600);
  if (!file && errno != EEXIST) fail(path);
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
  const std::filesystem::path directory = directory_of(path);
  create_private_directories(directory);
  struct stat old {};
  const bool existed = ::stat(path.c_str(), &old) == 0;
  const std::filesystem::path beside =
      directory / ("." + path.filename().string() + "." + Uuid::generate().text() + ".tmp");
  try {
    const Descriptor file(beside, O_WRONLY | O_CREAT | O_EXCL, 0600);
    if (!file) fail(beside);
    write_all(file, content, beside);
    const mode_t wanted = existed ? old.st_mode & 07777 : static_cast<mode_t>(mode);
    // Written before it is renamed: else a power cut could leave an empty file under the name.
    if (::fchmod(file.number(), wanted) != 0 || ::fsync(file.number()) != 0) fail(beside);
    if (::rename(beside.c_str(), path.c_str()) != 0) fail(path);
  } catch (...) {
    const int reason = errno;
    ::unlink(beside.c_str());
    errno = reason;
    throw;
  }
  if (const Descriptor parent(directory, O_RDONLY | O_DIRECTORY); parent) ::fsync(parent.number());
}

void append(const std::filesystem::path& path, std::string_view content) {
  const std::filesystem::path directory = directory_of(path);
  create_private_directories(directory);
  // O_NONBLOCK: somebody's pipe must not make us wait.
  const Descriptor file(path, O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW | O_NONBLOCK, 0600);
  struct stat status {};
  struct stat around {};
  if (!file || ::fstat(file.number(), &status) != 0 || ::stat(directory.c_str(), &around) != 0)
    fail(path);
  const bool is_trusted = status.st_uid == ::geteuid() || status.st_uid == around.st_uid;
  if (!S_ISREG(status.st_mode) || !is_trusted) {
    errno = EACCES;
    fail(path);
  }
  write_all(file, content, path);
}

}  // namespace orvane::files
