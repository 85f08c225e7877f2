#include "base/log.h"

#include <limits.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <system_error>
#include <thread>

#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane::log {
namespace {

// New lines are dropped while this many wait for the file: nobody waits for the log.
constexpr std::size_t most_queued_lines = 128'000;

constexpr auto fallback_notice =
    "orvane: file logging for this run goes to {} — the configured log dir {} is not writable "
    "(read-only mount or missing permissions). If you expected persistent logs there, make the data "
    "dir writable; in a sandbox (e.g. boxkeep): --rw-map <data-dir>";
constexpr auto no_file_notice =
    "orvane: cannot write log files under {} either; continuing with stderr-only logging";
constexpr auto bad_directive_notice =
    "ignoring `{}`: expected off, error, warn, info, debug or trace, alone or after a target and `=`";

struct LevelLook {
  std::string_view name;
  std::string_view colour;
};
constexpr LevelLook looks[] = {
    {"OFF", ""},          {"ERROR", "\x1b[31m"}, {"WARN", "\x1b[33m"},
    {"INFO", "\x1b[32m"}, {"DEBUG", "\x1b[34m"}, {"TRACE", "\x1b[35m"},
};

// Standard error may lead into a pipe that nobody empties, as some agents leave it to their servers, or to a
// terminal that was halted. Then lines are dropped there: no request may wait for them.
void show(std::string_view lines) {
  constexpr int patience_ms = 100;
  static std::mutex lock;
  static bool is_taken = true;
  const std::lock_guard guard(lock);
  while (!lines.empty()) {
    pollfd errors{.fd = STDERR_FILENO, .events = POLLOUT};
    is_taken = ::poll(&errors, 1, is_taken ? patience_ms : 0) != 0;
    if (!is_taken) return;
    const std::string_view piece = lines.substr(0, PIPE_BUF);  // for which there is room now
    std::fwrite(piece.data(), 1, piece.size(), stderr);
    lines.remove_prefix(piece.size());
  }
}

void tell(const std::string& line) { show(line + '\n'); }

// By name, or by number from 0 (off) to 5 (trace).
std::optional<Level> parse_level(std::string_view text) {
  for (int i = 0; i < static_cast<int>(std::size(looks)); ++i) {
    if (text::equal_ignoring_ascii_case(text, looks[i].name) || text == std::to_string(i))
      return static_cast<Level>(i);
  }
  return std::nullopt;
}

class Filter {
 public:
  // Returns whether all of it made sense. What does not is skipped, with a word on standard error.
  bool add(std::string_view directives) {
    bool understood = true;
    for (const std::string_view piece : text::split(directives, ',')) {
      const std::string_view directive = text::trim(piece);
      if (directive.empty()) continue;
      const std::size_t equals = directive.find('=');
      const bool has_target = equals != std::string_view::npos;
      if (const auto level = parse_level(has_target ? directive.substr(equals + 1) : directive)) {
        levels_[std::string(has_target ? directive.substr(0, equals) : "")] = *level;
        most_verbose_ = std::max(most_verbose_, *level);
      } else {
        tell(fmt::format(bad_directive_notice, directive));
        understood = false;
      }
    }
    return understood;
  }

  bool allows(std::string_view target, Level level) const {
    if (level > most_verbose_) return false;  // most lines that nobody wants end here
    for (const auto& [beginning, most] : levels_)
      if (target.starts_with(beginning)) return level <= most;
    return false;
  }

 private:
  // By the beginning of the target. In this order the first that fits is the longest.
  std::map<std::string, Level, std::greater<>> levels_{{"", Level::error}};
  Level most_verbose_ = Level::error;
};

Filter choose_filter(std::string_view levels, const ProcessEnv& env) {
  if (const auto wanted = env.text("ORVANE_LOG"))
    if (Filter filter; filter.add(*wanted)) return filter;
  Filter filter;
  filter.add(levels);
  return filter;
}

// Plain where it is one word; else in quotes, with everything escaped that is no visible character.
std::string shown(const std::string& value) {
  const bool is_word = !value.empty() && std::ranges::all_of(value, [](char c) {
    return c > ' ' && c <= '~' && c != '"';
  });
  return is_word ? value : fmt::format("{:?}", value);
}

// Where lines go between `start` and `stop`.
class Pipeline {
 public:
  Pipeline(const Options& options, const ProcessEnv& env)
      : filter(choose_filter(options.level, env)),
        colours(env.var("NO_COLOR").value_or("").empty() && is_terminal(stderr)),
        of_server(options.of_server),
        directory_(options.directory),
        fallback_(env.path("TMPDIR").value_or("/tmp")) {}


  // The line ends with a line feed.
  void write_to_file(std::string_view day, std::string_view line) {
    const std::lock_guard lock(lock_);
    if (closing_ || queued_lines_ == most_queued_lines) return;
    if (!writer_.joinable()) start_writer();
    queue_[std::string(day)] += line;
    ++queued_lines_;
    lines_arrived_.notify_one();
  }

  void close() {
    {
      const std::lock_guard lock(lock_);
      closing_ = true;
    }
    lines_arrived_.notify_one();
    if (writer_.joinable()) writer_.join();
  }

  const Filter filter;
  const bool colours;
  const bool of_server;

 private:
  void write_until_closed() {
    const std::optional<std::filesystem::path> directory = choose_directory();
    std::unique_lock lock(lock_);
    for (;;) {
      lines_arrived_.wait(lock, [&] { return closing_ || !queue_.empty(); });
      if (queue_.empty()) return;
      const auto lines = std::exchange(queue_, {});
      queued_lines_ = 0;
      lock.unlock();
      for (const auto& [day, text] : lines)
        if (directory) append(*directory, day, text);
      lock.lock();
    }
  }

  // A signal that came to this thread would end the program at once, whatever the others do about it.
  void start_writer() {
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &before);
    writer_ = std::thread([this] { write_until_closed(); });
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }

  std::optional<std::filesystem::path> choose_directory() const {
    const std::string today = utc_date(now_micros());
    if (append(directory_, today, "")) return directory_;
    const std::string fallback = display_path(fallback_);
    if (of_server) tell(fmt::format(fallback_notice, fallback, display_path(directory_)));
    if (append(fallback_, today, "")) return fallback_;
    if (of_server) tell(fmt::format(no_file_notice, fallback));
    return std::nullopt;
  }

  static bool append(const std::filesystem::path& directory, std::string_view day,
                     std::string_view lines) {
    try {
      files::append(directory / fmt::format("orvane.log.{}", day), lines);
      return true;
    } catch (const std::system_error&) {
      return false;
    }
  }

  const std::filesystem::path directory_;
  const std::filesystem::path fallback_;

  std::mutex lock_;
  std::condition_variable lines_arrived_;     // also when closing begins
  std::map<std::string, std::string> queue_;  // the lines of each day
  std::size_t queued_lines_ = 0;
  bool closing_ = false;
  std::thread writer_;
};

std::atomic<Pipeline*> current = nullptr;

Pipeline* pipeline_for(std::string_view target, Level level) {
  Pipeline* const pipeline = current;
  return pipeline && pipeline->filter.allows(target, level) ? pipeline : nullptr;
}

}  // namespace

bool Target::enabled(Level level) const { return pipeline_for(name_, level) != nullptr; }

void Target::write(Level level, std::string_view message, Values values) const {
  Pipeline* const pipeline = pipeline_for(name_, level);
  if (!pipeline) return;
  std::string text = fmt::format(" {}: {}", name_, message);
  for (const Value& value : values) text += fmt::format(" {}={}", value.name(), shown(value.text()));
  text += '\n';

  const std::string time = rfc3339(now_micros());
  const LevelLook& look = looks[static_cast<int>(level)];
  const std::string line = fmt::format("{} {:>5}{}", time, look.name, text);
  pipeline->write_to_file(std::string_view(time).substr(0, 10), line);
  if (!pipeline->of_server && level > Level::warn) return;
  const std::string coloured =
      pipeline->colours ? fmt::format("{} {}{:>5}\x1b[0m{}", time, look.colour, look.name, text)
                        : line;
  show(coloured);
}

void start(const Options& options, const ProcessEnv& env) {
  // Never destroyed: a thread may be about to log when everything else has ended. A process needs one.
  static auto& pipelines = *new std::deque<Pipeline>;
  [[maybe_unused]] static const int stops_at_exit = std::atexit(stop);
  current = &pipelines.emplace_back(options, env);
}

void stop() {
  if (Pipeline* const pipeline = current.exchange(nullptr)) pipeline->close();
}

}  // namespace orvane::log
