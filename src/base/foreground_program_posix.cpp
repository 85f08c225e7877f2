#include "base/foreground_program.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <spawn.h>
#include <string_view>
#include <sys/wait.h>
#include <system_error>
#include <termios.h>
#include <thread>
#include <unistd.h>

#include "base/spawn_words_posix.h"

namespace orvane {
namespace {

volatile std::sig_atomic_t program = 0;
std::atomic<std::chrono::steady_clock::time_point> woken_at;

std::span<char* const> own_words;

// What the terminal sends (Ctrl-C) the program has got itself. Of its end a terminal tells only the process that was
// started in it: that is us, where no shell is between.
void pass_on(int signal, siginfo_t* from, void*) {
  const bool is_for_us_alone = from->si_code <= 0 || (signal == SIGHUP && ::getsid(0) == ::getpid());
  if (program > 0 && is_for_us_alone) ::kill(program, signal);
}

void wake_up(int, siginfo_t*, void*) { woken_at = std::chrono::steady_clock::now(); }

// Also when another thread hears of that a moment later than this one goes on.
bool was_just_woken() {
  constexpr std::chrono::milliseconds moment(100);
  std::this_thread::sleep_for(moment);
  return std::chrono::steady_clock::now() - woken_at.load() < 3 * moment;
}

// Handlers end with a new program, while what is ignored stays so: it gets the signals as we did.
class Patience {
 public:
  Patience() {
    for (Signal& signal : signals_) {
      struct sigaction handling {};
      handling.sa_sigaction = signal.number == SIGCONT ? wake_up : pass_on;
      handling.sa_flags = SA_SIGINFO;
      ::sigaction(signal.number, nullptr, &signal.before);
      if (signal.before.sa_handler != SIG_IGN) ::sigaction(signal.number, &handling, nullptr);
    }
  }
  ~Patience() {
    for (const Signal& signal : signals_) ::sigaction(signal.number, &signal.before, nullptr);
  }
  Patience(const Patience&) = delete;
  Patience& operator=(const Patience&) = delete;

 private:
  struct Signal {
    int number;
    struct sigaction before {};
  };
  // We stop only once the program has, or we would hear of its stop when both go on again.
  std::array<Signal, 6> signals_{Signal{SIGINT},  Signal{SIGQUIT}, Signal{SIGHUP},
                                 Signal{SIGTERM}, Signal{SIGTSTP}, Signal{SIGCONT}};
};

// A program that is killed leaves the terminal as it had it: without an echo, and deaf to Ctrl-C. Shells put that right
// only after programs of their own.
class TerminalModes {
 public:
  TerminalModes() : is_terminal_(::tcgetattr(STDIN_FILENO, &before_) == 0) {}
  void restore() const {
    if (is_terminal_) ::tcsetattr(STDIN_FILENO, TCSADRAIN, &before_);
  }

 private:
  termios before_{};
  const bool is_terminal_;
};

pid_t start(const std::vector<std::string>& command, const std::vector<std::string>& changes) {
  const SpawnWords words(command, changes);

  // These we ignore ourselves.
  posix_spawnattr_t attributes;
  ::posix_spawnattr_init(&attributes);
  sigset_t usual;
  ::sigemptyset(&usual);
  ::sigaddset(&usual, SIGPIPE);
  ::sigaddset(&usual, SIGXFSZ);
  ::posix_spawnattr_setsigdefault(&attributes, &usual);
  ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
  pid_t process = 0;
  const int failure =
      ::posix_spawnp(&process, words.arguments[0], nullptr, &attributes, words.arguments.data(), words.environment.data());
  ::posix_spawnattr_destroy(&attributes);
  if (failure != 0) throw std::system_error(failure, std::generic_category(), command[0]);
  return process;
}

}  // namespace

std::vector<std::string> program_words(const std::string& process) {
  std::ifstream file("/proc/" + process + "/cmdline", std::ios::binary);
  std::vector<std::string> words;
  for (std::string word; std::getline(file, word, '\0');) words.push_back(word);
  if (!words.empty()) words.erase(words.begin());
  return words;
}

void keep_own_words(std::span<char* const> words) { own_words = words; }

void hide_own_word(std::string_view secret) {
  const std::string as_value = "=" + std::string(secret);  // "--auth-token=..."
  for (char* const word : own_words)
    if (const std::string_view text(word); text == secret || text.ends_with(as_value))
      std::ranges::fill_n(word + text.size() - secret.size(), std::ssize(secret), '*');
}

bool runs_others(const std::string& process) {
  std::ifstream children("/proc/" + process + "/task/" + process + "/children");
  return children.peek() != std::ifstream::traits_type::eof();
}

bool has_ended(const std::string& process) {
  pid_t id = 0;
  const auto [end, failed] = std::from_chars(process.data(), process.data() + process.size(), id);
  return failed == std::errc() && id > 0 && ::kill(id, 0) != 0 && errno == ESRCH;
}

std::string process_space() {
  constexpr std::string_view of_machine = "pid:[4026531836]";  // the same on every Linux
  std::error_code unknown;
  const std::string name = std::filesystem::read_symlink("/proc/self/ns/pid", unknown);
  if (name.size() < 7 || name == of_machine) return {};
  return name.substr(5, name.size() - 6);
}

int run_in_foreground(const std::vector<std::string>& command, const std::vector<std::string>& changes) {
  const Patience patience;
  const TerminalModes modes;
  program = start(command, changes);
  for (int status = 0;;) {
    if (::waitpid(program, &status, WUNTRACED) < 0) {
      if (errno == EINTR) continue;
      throw std::system_error(errno, std::generic_category(), "waitpid");
    }
    if (WIFSTOPPED(status)) {
      // The shell is waiting for that, and wakes us up again. Nobody does who had stopped us both, and begins with us.
      if (!was_just_woken()) ::kill(::getpid(), SIGSTOP);
      siginfo_t continued{};
      ::waitid(P_PID, static_cast<id_t>(program), &continued, WCONTINUED | WNOHANG);
      if (continued.si_pid == 0) ::kill(program, SIGCONT);  // it was us alone
      continue;
    }
    program = 0;
    if (WIFSIGNALED(status)) modes.restore();
    return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
  }
}

}  // namespace orvane
