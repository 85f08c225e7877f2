/*
 * Watches a directory tree through inotify, which knows single directories only: `add` gives each
 * one a watch of its own, and `directories_` leads from its number back to the path. `wait` sleeps
 * until there are notifications, a stop or the deadline, and `read_changes` turns what came into
 * changes while it keeps the watches in step with the tree. Where that can't be done,
 * `is_incomplete_` is set, and `repair` starts afresh.
 */
#include <algorithm>
#include <array>
#include <cerrno>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <system_error>
#include <unistd.h>
#include <utility>

#include "base/file_watch.h"
#include "base/log.h"

namespace orvane::files {
namespace {

constexpr log::Target log_watch{"orvane_files::watch"};

[[noreturn]] void fail(const std::string& doing) {
  throw std::system_error(errno, std::generic_category(), doing);
}

std::string join(const std::string& directory, std::string_view name) {
  return directory.empty() ? std::string(name) : directory + "/" + std::string(name);
}

bool is_within(std::string_view path, std::string_view directory) {
  // The "/" matters: "sub/a.md" is within "sub", but "subway" is not.
  return path.starts_with(directory) &&
         (path.size() == directory.size() || path[directory.size()] == '/');
}

}  // namespace

Watch::Watch(std::filesystem::path root, std::string ignored)
    : root_(std::move(root)),
      ignored_(std::move(ignored)),
      wake_up_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
  if (wake_up_ < 0) fail("watching " + root_.string());
  open();
}

Watch::~Watch() {
  close(notifications_);
  close(wake_up_);
}

void Watch::open() {
  // The first time this is -1, and the call merely fails. Closing an inotify descriptor also drops
  // all its watches.
  close(notifications_);
  directories_.clear();
  is_incomplete_ = false;
  notifications_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
  add("");
  // The root is missing or can't be watched, so the next `repair` has to try again.
  if (directories_.empty()) is_incomplete_ = true;
}

void Watch::repair() {
  if (is_incomplete_) open();
}

void Watch::add(const std::string& directory) {
  // Set by a failure further down; this ends the whole descent.
  if (is_incomplete_) return;
  const std::filesystem::path path = root_ / directory;
  // A file has changed when its writer closes it: then it is whole.
  std::uint32_t events = IN_CREATE | IN_CLOSE_WRITE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO |
                         IN_ONLYDIR | IN_DONT_FOLLOW;
  // Nobody watches above the root, so it must tell of its own move. Directories below are told of
  // by their parents.
  if (directory.empty()) events |= IN_MOVE_SELF | IN_DELETE_SELF;
  const int number = inotify_add_watch(notifications_, path.c_str(), events);
  if (number < 0) {
    if (errno == ENOENT || errno == ENOTDIR) return;  // gone, or replaced, meanwhile
    // Somebody else's directory. Any other failure is about all that would follow, too.
    const bool is_its_own = errno == EACCES || errno == ENAMETOOLONG;
    if (!is_its_own) is_incomplete_ = true;
    if (is_its_own || !std::exchange(has_told_limit_, true)) {
      const std::string reason = errno == ENOSPC
                                     ? "fs.inotify.max_user_watches allows no more directories"
                                     : std::generic_category().message(errno);
      log_watch.warn("changes in a directory are noticed late",
                     {{"directory", path.string()}, {"reason", reason}});
    }
    return;
  }
  // A directory that was met already keeps its number, so being found by both an event and a
  // listing does no harm.
  directories_[number] = directory;
  // After that, so that no directory is missed that is made just now.
  std::error_code gone;
  for (std::filesystem::directory_iterator entry(path, gone), end; !gone && entry != end;
       entry.increment(gone)) {
    const std::string name = entry->path().filename();
    std::error_code unknown;
    // symlink_status does not follow links, so a linked directory is left out and a circle of
    // links can't trap the descent.
    if (name != ignored_ &&
        entry->symlink_status(unknown).type() == std::filesystem::file_type::directory)
      add(join(directory, name));
  }
}

void Watch::forget(const std::string& directory) {
  std::erase_if(directories_, [&](const auto& watched) {
    if (!is_within(watched.second, directory)) return false;
    inotify_rm_watch(notifications_, watched.first);
    return true;
  });
}

std::vector<Watch::Change> Watch::wait(std::chrono::steady_clock::time_point deadline,
                                       const std::stop_token& stop) {
  // If a stop was asked for already, this runs at once, and `poll` below returns without waiting.
  const std::stop_callback wake(stop, [this] { eventfd_write(wake_up_, 1); });
  // Rounded up, or the last part of a millisecond would be spent in calls that return at once. A
  // deadline that has passed counts as 0, since a negative time would make `poll` wait forever.
  const auto left =
      std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
  std::array<pollfd, 2> sources = {{{notifications_, POLLIN, 0}, {wake_up_, POLLIN, 0}}};
  poll(sources.data(), sources.size(), static_cast<int>(std::max<long>(left.count(), 0)));
  return read_changes();
}

std::vector<Watch::Change> Watch::read_changes() {
  std::vector<Change> changes;
  // The system tells of the two ends of a move one after the other.
  std::uint32_t move = 0;
  std::string moved_from;
  alignas(inotify_event) std::array<char, 64 * 1024> buffer;
  ssize_t length;
  // The descriptor doesn't block, so this ends when the queue is empty, also when `poll` woke for
  // another reason.
  while ((length = read(notifications_, buffer.data(), buffer.size())) > 0) {
    for (const char* at = buffer.data(); at < buffer.data() + length;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(at);
      // A name of `len` bytes follows the fixed part. Stepping on before any `continue` keeps the
      // loop moving.
      at += sizeof(inotify_event) + event.len;
      const auto directory = directories_.find(event.wd);
      const bool is_root = directory != directories_.end() && directory->second.empty();
      // Directories that were made meanwhile are not watched.
      if ((event.mask & IN_Q_OVERFLOW) ||
          (is_root && (event.mask & (IN_MOVE_SELF | IN_DELETE_SELF | IN_UNMOUNT)))) {
        is_incomplete_ = true;
        changes.push_back({});
      }
      // Notifications may still be queued for a watch that `forget` removed, and an overflow
      // belongs to no directory.
      if (directory == directories_.end()) continue;
      // This kind carries no name, so the next line leaves before the erased entry could be used.
      if (event.mask & IN_IGNORED) directories_.erase(directory);
      if (event.len == 0 || event.name == ignored_) continue;
      const bool is_directory = event.mask & IN_ISDIR;
      // A new file is told of when it is closed, a new directory at once.
      if ((event.mask & IN_CREATE) && !is_directory) continue;

      // Built before `forget` and `add` change `directories_`, after which `directory` may no
      // longer be valid.
      Change change{.path = join(directory->second, event.name),
                    .is_gone = (event.mask & (IN_DELETE | IN_MOVED_FROM)) != 0};
      // Renaming a.md to b.md gives two changes: a.md is gone, then b.md with `moved_from` a.md,
      // matched by the cookie. What comes from outside the tree has no first half, and
      // `moved_from` stays empty.
      if (event.mask & IN_MOVED_FROM) {
        move = event.cookie;
        moved_from = change.path;
        // Watches follow the directory, not its path, and would go on telling the old one. If it
        // arrives elsewhere in the tree, `add` below watches it anew.
        if (is_directory) forget(change.path);
      } else if ((event.mask & IN_MOVED_TO) && event.cookie == move) {
        change.moved_from = moved_from;
      }
      if (is_directory && (event.mask & (IN_CREATE | IN_MOVED_TO))) add(change.path);
      changes.push_back(std::move(change));
    }
  }
  return changes;
}

}  // namespace orvane::files
