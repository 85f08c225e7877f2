/*
 * Asks the system about the descriptor behind a stream; a width reported as 0 columns counts as
 * unknown.
 */
#include <sys/ioctl.h>
#include <unistd.h>

#include "base/terminal.h"

namespace orvane {

bool is_terminal(std::FILE* stream) {
  return ::isatty(::fileno(stream)) == 1;
}

std::size_t terminal_width(std::FILE* stream) {
  winsize size{};
  return ::ioctl(::fileno(stream), TIOCGWINSZ, &size) == 0 && size.ws_col > 0 ? size.ws_col : 80;
}

}  // namespace orvane
