/*
 * Keeps one line of standard error up to date by writing over it, and wipes it at the end.
 */
#include "cli/line/progress.h"

#include <fmt/format.h>

#include "base/terminal.h"
#include "base/text.h"

namespace orvane::cli {

Progress::Progress() : is_watched_(is_terminal(stderr)) {}

void Progress::show(const std::string& text) {
  if (!is_watched_) return;
  // A line that is too long would wrap, and stay.
  const std::string line(text::first_bytes(terminal_safe_line(text), terminal_width(stderr) - 1));
  // The line is wiped from its start, as a shorter text would leave the end of a longer one.
  // Without a line break the cursor stays on it.
  fmt::print(stderr, "\r\033[K{}", line);
  std::fflush(stderr);
  is_shown_ = true;
  // Holds is_due back, for at most about five texts a second; show itself does not wait.
  next_ = Clock::now() + std::chrono::milliseconds(200);
}

void Progress::clear() {
  if (!is_shown_) return;
  std::fputs("\r\033[K", stderr);
  std::fflush(stderr);
  is_shown_ = false;
}

}  // namespace orvane::cli
