#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <iterator>
#include <string_view>
#include <system_error>

#include "base/child_process.h"
#include "base/files.h"

extern char** environ;

namespace orvane {
namespace {

// What a program reads and writes is in memory: with pipes, two of them could lock each other up.
class Capture {
 public:
  explicit Capture(std::string_view content = {}) : descriptor_(::memfd_create("output", MFD_CLOEXEC)) {
    if (descriptor_ < 0) throw std::system_error(errno, std::generic_category(), "memfd_create");
    if (::pwrite(descriptor_, content.data(), content.size(), 0) != static_cast<ssize_t>(content.size()))
      throw std::system_error(errno, std::generic_category(), "memfd_create");
  }
  ~Capture() { ::close(descriptor_); }
  Capture(const Capture&) = delete;
  Capture& operator=(const Capture&) = delete;

  int descriptor() const { return descriptor_; }
  std::string text() const { return files::read("/proc/self/fd/" + std::to_string(descriptor_)); }

 private:
  int descriptor_;
};

// How a new program is to be started.
class Setup {
 public:
  Setup() {
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawnattr_init(&attributes);
  }
  ~Setup() {
    ::posix_spawn_file_actions_destroy(&files);
    ::posix_spawnattr_destroy(&attributes);
  }
  Setup(const Setup&) = delete;
  Setup& operator=(const Setup&) = delete;

  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
};

pid_t start(const std::vector<std::string>& command, const std::vector<std::string>& changes, Setup& setup) {
  // Some programs go on behind our back, as git does to tidy up. They must hold neither our server's port
  // nor the end of a pipe for which somebody waits.
  ::posix_spawn_file_actions_addclosefrom_np(&setup.files, 3);
  const auto pointer = [](const std::string& text) { return const_cast<char*>(text.c_str()); };
  const auto name_of = [](std::string_view entry) { return entry.substr(0, entry.find('=')); };
  std::vector<char*> arguments;
  std::ranges::transform(command, std::back_inserter(arguments), pointer);
  arguments.push_back(nullptr);
  std::vector<char*> environment;
  for (char** entry = environ; *entry; ++entry)
    if (std::ranges::count(changes, name_of(*entry), name_of) == 0) environment.push_back(*entry);
  for (const std::string& change : changes)
    if (change.find('=') != std::string::npos) environment.push_back(pointer(change));
  environment.push_back(nullptr);

  pid_t process = 0;
  const int failure = ::posix_spawnp(&process, arguments[0], &setup.files, &setup.attributes,
                                     arguments.data(), environment.data());
  if (failure != 0) throw std::system_error(failure, std::generic_category(), command[0]);
  return process;
}

}  // namespace

Finished run_program(const std::vector<std::string>& command,
                     const std::vector<std::string>& changes, std::string_view input) {
  const Capture given(input);
  const Capture output;
  const Capture errors;
  Setup setup;
  ::posix_spawn_file_actions_adddup2(&setup.files, given.descriptor(), 0);
  ::posix_spawn_file_actions_adddup2(&setup.files, output.descriptor(), 1);
  ::posix_spawn_file_actions_adddup2(&setup.files, errors.descriptor(), 2);
  const pid_t process = start(command, changes, setup);

  int status = 0;
  while (::waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return {WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status), output.text(),
          errors.text()};
}

void start_detached(const std::vector<std::string>& command, const std::filesystem::path& log,
                    const std::vector<std::string>& changes) {
  Setup setup;
  ::posix_spawn_file_actions_addopen(&setup.files, 0, "/dev/null", O_RDONLY, 0);
  ::posix_spawn_file_actions_addopen(&setup.files, 1, "/dev/null", O_WRONLY, 0);
  ::posix_spawn_file_actions_addopen(&setup.files, 2, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
  ::posix_spawnattr_setflags(&setup.attributes, POSIX_SPAWN_SETSID);
  start(command, changes, setup);
}

std::filesystem::path program_path() {
  constexpr std::string_view replaced = " (deleted)";
  std::string path = std::filesystem::read_symlink("/proc/self/exe");
  if (path.ends_with(replaced)) path.resize(path.size() - replaced.size());
  return path;
}

}  // namespace orvane
