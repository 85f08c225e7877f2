// What people read on a terminal.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

#include "base/process_env.h"

namespace orvane {

// --- The terminal itself -------------------------------------------------------------------------

bool is_terminal(std::FILE* stream);

// In columns; 80 when the stream is no terminal.
std::size_t terminal_width(std::FILE* stream = stdout);

// Whether what goes to the stream may be coloured.
bool use_colour(bool stream_is_terminal, const ProcessEnv& env);

// A secret of one line from standard input. On a terminal it is asked for, and does not show while it is
// typed.
std::string read_secret(const std::string& prompt);

// All of standard input.
std::string read_stdin();

// Prints a whole report and flushes it. A reader that has gone away (`orvane recent | head -1`) is
// no failure; any other throws std::system_error. The program must ignore SIGPIPE for this.
void write_stdout(std::string_view text);

// --- Texts of others -----------------------------------------------------------------------------

// Every text that the program did not write itself is printed through one of these. "?" takes the
// place of characters that could steer the terminal, or hide or reorder what people see.
std::string terminal_safe_text(std::string_view text);
// The same for what must stay on one line: tabs and line feeds go too.
std::string terminal_safe_line(std::string_view text);

// How many columns a line takes: Chinese letters and emoji have two.
std::size_t columns_of(std::string_view line);
// The line, or a beginning with "…" that has no more columns than that.
std::string shortened_to_columns(std::string_view line, std::size_t columns);

// A path for messages and configuration files: valid UTF-8 without control characters.
std::string display_path(const std::filesystem::path& path);

// --- Reports -------------------------------------------------------------------------------------

// Collects a report. Styled, it has a banner, headings, a margin, lines that fit the terminal, and
// colours that follow from how a line begins ("✓", "!", "sessions:"); otherwise it is the plain
// text.
class TerminalWriter {
 public:
  TerminalWriter(std::size_t width, bool styled) : width_(width), styled_(styled) {}

  void banner(std::string_view subtitle);
  void heading(std::string_view title);
  void text(std::string_view text);
  void line(std::string_view text);

  const std::string& report() const { return report_; }

 private:
  std::string styled_line(std::string_view line) const;

  const std::size_t width_;
  const bool styled_;
  std::string report_;
};

}  // namespace orvane
