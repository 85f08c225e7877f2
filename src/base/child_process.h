// Other programs. They are looked up on PATH, hold nothing of what we have open, and get the usual
// handling of signals. A program that can't be started: std::system_error.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>
#include <sys/types.h>
#include <vector>

namespace orvane {

struct ProgramOptions {
  // The program gets our environment with these changes: "NAME=value" sets a variable, "NAME" takes
  // it away.
  std::vector<std::string> changes{};
  // It gets the variables set there and no others.
  bool only_changes = false;
  // Where it runs; else where we do. A program named by a relative path is looked for from there.
  std::filesystem::path directory{};
  // What it reads on its standard input.
  std::string input{};
  // Whatever it says on its standard error is lost.
  bool drops_errors = false;

  // With any of these limits the program and all that it has started end together: when the limit
  // is reached, and also when the program itself has ended. (They are a process group of their own.
  // Ctrl-C doesn't reach it.)
  std::optional<std::chrono::milliseconds> time{};
  std::size_t most_output = std::string::npos;  // in bytes
  std::size_t most_errors = std::string::npos;
  std::uint64_t most_memory = 0;   // of its own, in bytes; 0: no limit. It gets no more then, and may complain of that
  std::uint64_t most_written = 0;  // into any file. It is ended by a signal when it wants more
  std::stop_token stop{};
};

// The program was ended before its time.
class ProgramEnded : public std::runtime_error {
 public:
  enum class Reason { out_of_time, too_much_output, stopped };
  ProgramEnded(Reason reason, const std::string& program);
  Reason reason() const { return reason_; }

 private:
  Reason reason_;
};

struct Finished {
  int status;  // as the program chose it; 128 and more: ended by that signal
  std::string output;
  std::string errors;
};

// Runs a program and waits for its end. What it has left running may hold its outputs open: nobody
// waits for that. Throws ProgramEnded.
Finished run_program(const std::vector<std::string>& command, const ProgramOptions& options = {});

// A program that is talked with:
//
//   Dialogue server({"codex", "app-server", "--stdio"}, {.time = 30s, .most_output = 1 << 20});
//   server.write("{\"id\":1}\n");
//   while (const auto line = server.read_line()) ...
//
// Time and output are limited for all of it together; every function throws ProgramEnded. Whatever
// is still running when the dialogue is destroyed is ended.
class Dialogue {
 public:
  explicit Dialogue(const std::vector<std::string>& command, const ProgramOptions& options = {});
  ~Dialogue();
  Dialogue(const Dialogue&) = delete;
  Dialogue& operator=(const Dialogue&) = delete;

  // Returns when the program has taken the text, or when it reads no more.
  void write(std::string_view text);
  // The next line without its line feed; nothing when no more comes.
  std::optional<std::string> read_line();
  // Ends its input and waits for its end. Returns what was not read yet.
  Finished finish();

 private:
  class Talk;
  friend Finished run_program(const std::vector<std::string>&, const ProgramOptions&);

  std::unique_ptr<Talk> talk_;
};

// Starts `command` and leaves it alone: it goes on when this process ends, and also when the
// terminal or the group of this process is ended. It has neither input nor output; its errors go to
// the end of `log`. Returns its process.
pid_t start_detached(const std::vector<std::string>& command, const std::filesystem::path& log,
                     const std::vector<std::string>& changes = {});

// Whether a process has ended and stays as a dead entry because its parent takes no note. So it is
// for everything that is left alone in a container whose first process is no real one, but an
// agent.
bool is_unburied(pid_t process);

// Whoever has started this program, as long as it runs.
pid_t parent_process();

// The program in a terminal that has started this one, past the shells between them: the same text as long as it
// runs, and another's never. Empty where there is none.
std::string program_in_terminal();
bool is_running(const std::string& program);
// Whether that program writes to its terminal, and not into a file or to another program.
bool writes_to_terminal(const std::string& program);

// This program. After an upgrade that is the new one, which has taken the place of ours.
std::filesystem::path program_path();

}  // namespace orvane
