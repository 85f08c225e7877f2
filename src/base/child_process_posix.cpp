/*
 * Starts programs with posix_spawnp, talks with them over pipes, and looks up processes in /proc.
 * Both run_program and Dialogue work through a Talk, whose calls all run the same loop until their
 * own condition holds: check the limits, wait, see whether the program has ended, feed it, take
 * its outputs. The program stays a dead entry until `bury` collects it, so its number can be used
 * for signals up to then. The functions at the end know a program by its process number together
 * with its start time.
 */
#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <functional>
#include <iterator>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <string_view>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <system_error>
#include <unistd.h>
#include <utility>

#include "base/child_process.h"
#include "base/descriptor_posix.h"
#include "base/files.h"
#include "base/spawn_words_posix.h"
#include "base/text.h"

namespace orvane {
namespace {

using Clock = std::chrono::steady_clock;

struct Pipe {
  Descriptor out, in;  // what is written into `in` comes out of `out`

  Pipe() {
    int ends[2];
    // Both ends close on exec. The program keeps only the copies that dup2 makes as its 0, 1 and
    // 2, since a copy doesn't have that flag.
    if (::pipe2(ends, O_CLOEXEC) != 0)
      throw std::system_error(errno, std::generic_category(), "pipe");
    out = Descriptor(ends[0]);
    in = Descriptor(ends[1]);
  }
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
  // Collected here, because setting the flags of the attributes replaces all earlier ones; `start`
  // adds its own and sets them once.
  short flags = 0;
};

// The file actions run in the order in which they were added. The caller's redirections to 0, 1
// and 2 must be in `setup` already, as closing everything from 3 on takes away the descriptors
// that they copy from.
pid_t start(const std::vector<std::string>& command, const ProgramOptions& options, Setup& setup) {
  if (!options.directory.empty())
    ::posix_spawn_file_actions_addchdir_np(&setup.files, options.directory.c_str());
  // Some programs go on behind our back, as git does to tidy up. They must hold neither our
  // server's port nor the end of a pipe for which somebody waits.
  ::posix_spawn_file_actions_addclosefrom_np(&setup.files, 3);
  // What we ignore or hold back would stay so for them.
  sigset_t signals;
  ::sigemptyset(&signals);
  ::posix_spawnattr_setsigmask(&setup.attributes, &signals);
  ::sigaddset(&signals, SIGPIPE);
  ::sigaddset(&signals, SIGXFSZ);
  ::posix_spawnattr_setsigdefault(&setup.attributes, &signals);
  ::posix_spawnattr_setflags(
      &setup.attributes,
      static_cast<short>(setup.flags | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF));

  // Must live until posix_spawnp has returned, which gets pointers into it.
  const SpawnWords words(command, options.changes, options.only_changes);

  pid_t process = 0;
  const int failure = ::posix_spawnp(&process, words.arguments[0], &setup.files, &setup.attributes,
                                     words.arguments.data(), words.environment.data());
  // posix_spawnp returns the error itself and doesn't report it by errno.
  if (failure != 0) throw std::system_error(failure, std::generic_category(), command[0]);
  return process;
}

}  // namespace

namespace {

// Set from here, since spawning can't: it has hardly begun to load by then. What it starts gets the same.
void limit(pid_t process, __rlimit_resource resource, std::uint64_t most) {
  // The hard limit is as low as the soft one, so that the program can't simply raise it again.
  const rlimit limits{most, most};
  if (most > 0) ::prlimit(process, resource, &limits, nullptr);
}

}  // namespace

// One loop feeds the program and takes both of its outputs, whoever waits for what: else it and we
// could wait for each other.
class Dialogue::Talk {
 public:
  Talk(const std::vector<std::string>& command, const ProgramOptions& options, bool has_group)
      : program_(command[0]),
        has_group_(has_group),
        stop_(options.stop),
        waiting_input_(options.input),
        outputs_{Output{.most = options.most_output}, Output{.most = options.most_errors}} {
    // Counted from before the start, so the time for starting is part of the limit.
    if (options.time) end_ = Clock::now() + *options.time;
    // The program's ends stay in these locals and go with them when the constructor returns. If we
    // kept a writing end of its outputs, we would never see that nobody writes any more.
    Pipe input, output, errors;
    Setup setup;
    ::posix_spawn_file_actions_adddup2(&setup.files, input.out.number(), 0);
    ::posix_spawn_file_actions_adddup2(&setup.files, output.in.number(), 1);
    // The pipe for errors then has no writer but our own end, so `take` soon finds it finished.
    if (options.drops_errors)
      ::posix_spawn_file_actions_addopen(&setup.files, 2, "/dev/null", O_WRONLY, 0);
    else
      ::posix_spawn_file_actions_adddup2(&setup.files, errors.in.number(), 2);
    // Without a number set in the attributes the group gets the number of the program itself,
    // which `bury` relies on.
    if (has_group) setup.flags = POSIX_SPAWN_SETPGROUP;
    process_ = start(command, options, setup);
    limit(process_, RLIMIT_DATA, options.most_memory);
    limit(process_, RLIMIT_FSIZE, options.most_written);
    // Becomes readable when the program ends, so that one poll can wait for that and for the
    // pipes.
    exit_ = Descriptor(static_cast<int>(::syscall(SYS_pidfd_open, process_, 0)));
    input_ = std::move(input.in);
    outputs_[0].pipe = std::move(output.out);
    outputs_[1].pipe = std::move(errors.out);
    // Otherwise a write of more than the pipe has room for would block, and nobody would take the
    // outputs meanwhile. The program's own ends are separate open files and still block as it
    // expects.
    for (const int pipe : {input_.number(), outputs_[0].pipe.number(), outputs_[1].pipe.number()})
      ::fcntl(pipe, F_SETFL, O_NONBLOCK);
  }

  ~Talk() { bury(); }

  void write(std::string_view text) {
    waiting_input_ += text;
    // A closed input counts as done too: the program reads no more, and the rest of the text was
    // dropped.
    work_until([&] { return waiting_input_.empty() || !input_; });
  }

  std::optional<std::string> read_line() {
    std::string& text = outputs_[0].text;
    std::size_t end = 0;
    std::size_t searched = 0;
    work_until([&] {
      end = text.find('\n', searched);
      // The next round looks only at what is new: after "ab" it searches "ab\ncd" from 2 on. `end`
      // is looked for before this is moved, so no line feed is skipped.
      searched = text.size();
      return end != std::string::npos || !outputs_[0].pipe;
    });
    // The output has ended. What is left without a line feed is the last line, and the call after
    // that returns nothing.
    if (end == std::string::npos)
      return text.empty() ? std::nullopt : std::optional(std::exchange(text, {}));
    std::string line = text.substr(0, end);
    // Later lines stay for the next call, or for `finish`: "a\nb\n" leaves "b\n".
    text.erase(0, end + 1);
    return line;
  }

  Finished finish() {
    // Lets the loop close the input, but only when all waiting text has been written.
    is_finishing_ = true;
    work_until([&] { return !is_running_; });
    const int status = bury();
    // A program ended by SIGKILL, which is 9, gets 137.
    return {WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status),
            std::move(outputs_[0].text), std::move(outputs_[1].text)};
  }

 private:
  struct Output {
    std::size_t most;
    Descriptor pipe{};
    std::string text{};
    // All that was ever read. `text` can't serve for the limit, since read_line takes lines out of
    // it.
    std::size_t taken = 0;
  };

  // The program may still run when this throws; it is ended when the Talk is destroyed.
  [[noreturn]] void give_up(ProgramEnded::Reason reason) { throw ProgramEnded(reason, program_); }

  // The condition comes before the limits: a line that is already here is returned even when the
  // time is over.
  template <class Done>
  void work_until(Done&& is_done) {
    while (!is_done()) {
      if (stop_.stop_requested()) give_up(ProgramEnded::Reason::stopped);
      if (Clock::now() >= end_) give_up(ProgramEnded::Reason::out_of_time);
      if (waiting_input_.empty() && is_finishing_) input_.close();
      wait();
      // Zeroed, as si_pid stays 0 while the program runs. WNOWAIT leaves the dead entry in place,
      // so that `bury` can still signal the group and get the status.
      siginfo_t ended{};
      ::waitid(P_PID, static_cast<id_t>(process_), &ended, WEXITED | WNOHANG | WNOWAIT);
      // Must be known before the outputs are taken. What the program wrote itself is in the pipes
      // once it has ended, so one more `take` gets all of it and may close them.
      is_running_ = ended.si_pid == 0;
      feed();
      for (Output& output : outputs_) take(output);
    }
  }

  void wait() {
    // Where the system can't tell us of the program's end, we look.
    auto longest = exit_ ? std::chrono::milliseconds(60'000) : std::chrono::milliseconds(10);
    if (end_ != Clock::time_point::max()) {
      // Rounded up: with 0.4 ms left, 0 would make the loop spin until the end of the time. A time
      // already past comes out negative and is raised to 0 below, because poll waits without end
      // for a negative one.
      longest =
          std::min(longest, std::chrono::ceil<std::chrono::milliseconds>(end_ - Clock::now()));
    }
    // Nothing more to wait for, only a last round to collect what is there.
    if (!is_running_) longest = {};
    // poll passes over negative descriptors, so closed ones and those never opened need no care.
    // The input is left out while there is nothing to write: a pipe with room is ready at once,
    // and the loop would never rest.
    std::array<pollfd, 5> events = {{{exit_.number(), POLLIN, 0},
                                     {stopped_.number(), POLLIN, 0},
                                     {waiting_input_.empty() ? -1 : input_.number(), POLLOUT, 0},
                                     {outputs_[0].pipe.number(), POLLIN, 0},
                                     {outputs_[1].pipe.number(), POLLIN, 0}}};
    ::poll(events.data(), events.size(),
           static_cast<int>(std::max<std::int64_t>(longest.count(), 0)));
  }

  void feed() {
    if (waiting_input_.empty() || !input_) return;
    // After its end another may hold the pipe without ever reading.
    if (!is_running_) return stop_feeding();
    const ssize_t size = ::write(input_.number(), waiting_input_.data(), waiting_input_.size());
    if (size >= 0) {
      // A pipe may take only a part: of 100,000 bytes perhaps 65,536, and the other 34,464 wait
      // for the next round. When it is full, EAGAIN leaves the text as it is.
      waiting_input_.erase(0, static_cast<std::size_t>(size));
    } else if (errno != EAGAIN && errno != EINTR) {
      stop_feeding();  // it reads no more
    }
  }

  // Clears the text as well, or `write` would wait for it for ever.
  void stop_feeding() {
    waiting_input_.clear();
    input_.close();
  }

  void take(Output& output) {
    if (!output.pipe) return;
    // After the program's end only what is there by now is its own.
    int available = 0;
    ::ioctl(output.pipe.number(), FIONREAD, &available);
    // Bounded by what was there at the start, so that something that writes without pause can't
    // keep us from the limits and the other pipe.
    while (available > 0) {
      char piece[65'536];
      const ssize_t size = ::read(output.pipe.number(), piece, sizeof piece);
      if (size <= 0) break;
      output.text.append(piece, static_cast<std::size_t>(size));
      output.taken += static_cast<std::size_t>(size);
      // Exactly `most` bytes are still allowed.
      if (output.taken > output.most) give_up(ProgramEnded::Reason::too_much_output);
      available -= static_cast<int>(size);
    }
    // Closed even if something that the program left running still holds the other end.
    if (!is_running_) return output.pipe.close();
    pollfd end = {output.pipe.number(), POLLIN, 0};
    // Ready without anything to read means that the last writer has gone.
    if (::poll(&end, 1, 0) == 1 && !(end.revents & POLLIN))
      output.pipe.close();  // nobody writes any more
  }

  // Ends the group before its first process is taken note of: until then nobody else can get its
  // number.
  int bury() {
    // Already done by `finish`; the destructor calls this again.
    if (process_ == 0) return 0;
    if (has_group_) ::kill(-process_, SIGKILL);
    // Without a group this is what ends a program that still runs. One that has ended keeps its
    // own status.
    if (is_running_) ::kill(process_, SIGKILL);
    int status = 0;
    while (::waitpid(process_, &status, 0) < 0 && errno == EINTR) {
    }
    process_ = 0;
    return status;
  }

  const std::string program_;
  const bool has_group_;
  const std::stop_token stop_;
  Clock::time_point end_ = Clock::time_point::max();
  pid_t process_ = 0;
  bool is_running_ = true;
  bool is_finishing_ = false;
  std::string waiting_input_;
  std::array<Output, 2> outputs_;
  Descriptor input_;
  Descriptor exit_;
  Descriptor stopped_{stop_.stop_possible() ? ::eventfd(0, EFD_CLOEXEC) : -1};
  // Declared after `stopped_` because it may run at once, if the stop was requested before. So it
  // is also destroyed first, and waits for a callback under way, which could otherwise write to a
  // closed descriptor.
  const std::stop_callback<std::function<void()>> wake_up_{
      stop_, [this] { ::eventfd_write(stopped_.number(), 1); }};
};

ProgramEnded::ProgramEnded(Reason reason, const std::string& program)
    : std::runtime_error(program + (reason == Reason::out_of_time       ? " took too long"
                                    : reason == Reason::too_much_output ? " wrote too much"
                                                                        : " was stopped")),
      reason_(reason) {}

Finished run_program(const std::vector<std::string>& command, const ProgramOptions& options) {
  const bool is_limited = options.time || options.most_output != std::string::npos ||
                          options.most_errors != std::string::npos || options.stop.stop_possible();
  // The Talk is gone at the end of this statement, also when `finish` throws, and the program with
  // it.
  return Dialogue::Talk(command, options, is_limited).finish();
}

Dialogue::Dialogue(const std::vector<std::string>& command, const ProgramOptions& options)
    : talk_(std::make_unique<Talk>(command, options, true)) {}
// Here and not in the header, where Talk is incomplete and unique_ptr couldn't delete it.
Dialogue::~Dialogue() = default;

void Dialogue::write(std::string_view text) {
  talk_->write(text);
}
std::optional<std::string> Dialogue::read_line() {
  return talk_->read_line();
}
Finished Dialogue::finish() {
  return talk_->finish();
}

pid_t start_detached(const std::vector<std::string>& command, const std::filesystem::path& log,
                     const std::vector<std::string>& changes) {
  // Opened here, so that a failure names the file and not the program.
  const Descriptor errors(::open(log.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600));
  if (!errors) throw std::system_error(errno, std::generic_category(), log.string());
  Setup setup;
  ::posix_spawn_file_actions_addopen(&setup.files, 0, "/dev/null", O_RDONLY, 0);
  ::posix_spawn_file_actions_addopen(&setup.files, 1, "/dev/null", O_WRONLY, 0);
  ::posix_spawn_file_actions_adddup2(&setup.files, errors.number(), 2);
  // A new session has a process group of its own and no controlling terminal, so signals to ours
  // don't reach it.
  setup.flags = POSIX_SPAWN_SETSID;
  return start(command, {.changes = changes}, setup);
}

namespace {

struct ProcessStatus {
  std::string name;
  std::vector<std::string> fields;  // from the third on, as proc(5) counts them

  // "123 (name) Z 1 ...": the name may hold anything.
  static std::optional<ProcessStatus> of(const std::string& process) {
    const auto status = files::read_if_exists("/proc/" + process + "/stat");
    if (!status) return std::nullopt;
    // The last parenthesis ends the name: "7 (a) b) S 1" has the name "a) b", and its fields begin
    // with "S".
    const std::size_t begin = status->find('('), end = status->rfind(')');
    if (end == status->npos || end + 2 > status->size()) return std::nullopt;
    ProcessStatus result{status->substr(begin + 1, end - begin - 1), {}};
    for (const std::string_view field : text::split(std::string_view(*status).substr(end + 2), ' '))
      result.fields.emplace_back(field);
    return result;
  }
  // Field 3 is at index 0: the state. Field 4 is the parent, 7 the terminal and 22 the start time.
  // Throws std::out_of_range if the line was too short.
  const std::string& field(std::size_t number) const { return fields.at(number - 3); }
};

}  // namespace

bool is_unburied(pid_t process) {
  const auto status = ProcessStatus::of(std::to_string(process));
  return status && status->field(3) == "Z";
}

pid_t parent_process() { return getppid(); }

std::string program_in_terminal() {
  constexpr std::string_view shells[] = {"sh", "bash", "dash", "zsh", "fish", "ksh", "busybox", "env", "timeout"};
  std::string process = std::to_string(getppid());
  while (const auto status = ProcessStatus::of(process)) {
    // The first ancestor that is none of these decides, with a terminal or without. Its number
    // alone wouldn't do, as the system uses numbers again; with the start time it reads like "4711
    // 98234".
    if (std::ranges::count(shells, status->name) == 0)
      return status->field(7) == "0" ? "" : process + " " + status->field(22);
    // Goes up to the parent. The loop ends where there is no entry in /proc, as for 0, the parent
    // of the first process.
    process = status->field(4);
  }
  return "";
}

bool is_running(const std::string& program) {
  const auto status = ProcessStatus::of(program.substr(0, program.find(' ')));
  // The space is compared too, so that a start time of 234 doesn't match the end of "4711 98234".
  return status && status->field(3) != "Z" && program.ends_with(" " + status->field(22));
}

bool writes_to_terminal(const std::string& program) {
  std::error_code gone;
  // The link behind fd/1 names what the output goes to. If it can't be read, the path is empty and
  // the answer is no.
  const std::string output =
      std::filesystem::read_symlink(std::filesystem::path("/proc") / program.substr(0, program.find(' ')) / "fd/1", gone);
  return output.starts_with("/dev/pts/") || output.starts_with("/dev/tty");
}

std::filesystem::path program_path() {
  // Linux adds this to the link when the file of a running program has been removed or replaced.
  // Without it the path leads to the file that is there now.
  constexpr std::string_view replaced = " (deleted)";
  std::string path = std::filesystem::read_symlink("/proc/self/exe");
  if (path.ends_with(replaced)) path.resize(path.size() - replaced.size());
  return path;
}

}  // namespace orvane
