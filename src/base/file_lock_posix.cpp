#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <thread>

#include "base/file_lock.h"
#include "base/files.h"

// `flock` and not `fcntl`: those locks are lost when any other descriptor of the file is closed.

namespace orvane {
namespace {

// A descriptor that holds the lock, or -1 when another process does.
int locked_descriptor(const std::filesystem::path& path) {
  files::create_private_file(path);
  int descriptor = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (descriptor < 0 && errno == EROFS) descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);  // enough for a look
  if (descriptor < 0) throw std::system_error(errno, std::generic_category(), path.string());
  int outcome = 0;
  do {
    outcome = ::flock(descriptor, LOCK_EX | LOCK_NB);
  } while (outcome != 0 && errno == EINTR);
  if (outcome == 0) return descriptor;
  const int reason = errno;
  ::close(descriptor);
  if (reason == EWOULDBLOCK) return -1;
  throw std::system_error(reason, std::generic_category(), path.string());
}

}  // namespace

std::optional<FileLock> FileLock::try_lock(const std::filesystem::path& path) {
  const int descriptor = locked_descriptor(path);
  return descriptor < 0 ? std::nullopt : std::optional(FileLock(descriptor));
}

std::optional<FileLock> FileLock::lock_before(std::chrono::steady_clock::time_point end,
                                              const std::filesystem::path& path) {
  for (;;) {
    if (auto lock = try_lock(path)) return lock;
    if (std::chrono::steady_clock::now() >= end) return std::nullopt;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

FileLock::~FileLock() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

}  // namespace orvane
