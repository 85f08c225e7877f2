#include "base/dialog.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <poll.h>
#include <sys/ioctl.h>
#include <system_error>
#include <termios.h>
#include <unistd.h>

#include "base/terminal.h"

namespace orvane {
namespace {

constexpr int keys = STDIN_FILENO;
constexpr int screen = STDERR_FILENO;
constexpr int end_signals[] = {SIGINT, SIGQUIT, SIGHUP, SIGTERM};

// A terminal sends the keys of a sequence at once; over a slow line a little later.
constexpr int patience_ms = 50;
// How soon we see that the window has another size. A signal would tell, too, but perhaps between looking and waiting.
constexpr int look_ms = 100;

// Signal handlers reach nothing else.
termios before;

[[noreturn]] void fail(const char* what) { throw std::system_error(errno, std::generic_category(), what); }

void write_all(std::string_view text) {
  while (!text.empty()) {
    const ssize_t written = ::write(screen, text.data(), text.size());
    if (written < 0 && errno != EINTR) return;  // whoever reads the keys hears of it
    text.remove_prefix(static_cast<std::size_t>(std::max<ssize_t>(written, 0)));
  }
}

void give_back() {
  ::tcsetattr(keys, TCSADRAIN, &before);
  write_all("\x1b[?25h");
}

void end(int signal) {
  give_back();
  write_all("\r\n");
  ::raise(signal);  // its usual handling is back already
}

void take_over() {
  if (::tcgetattr(keys, &before) != 0) fail("entering raw mode");
  termios raw = before;
  raw.c_lflag &= ~static_cast<tcflag_t>(ICANON | ECHO | ISIG | IEXTEN);
  raw.c_iflag &= ~static_cast<tcflag_t>(IXON | ICRNL | INLCR | IGNCR);
  raw.c_cc[VMIN] = 1;
  raw.c_cc[VTIME] = 0;
  for (const int signal : end_signals) {
    struct sigaction usual {};
    ::sigaction(signal, nullptr, &usual);
    if (usual.sa_handler != SIG_DFL) continue;
    usual.sa_handler = end;
    usual.sa_flags = static_cast<int>(SA_RESETHAND);
    ::sigaction(signal, &usual, nullptr);
  }
  if (::tcsetattr(keys, TCSAFLUSH, &raw) != 0) fail("entering raw mode");
  write_all("\x1b[?25l");
}

void hand_over() {
  give_back();
  for (const int signal : end_signals) {
    struct sigaction ours {};
    ::sigaction(signal, nullptr, &ours);
    if (ours.sa_handler == end) ::signal(signal, SIG_DFL);
  }
}

}  // namespace

Dialog::Dialog(const ProcessEnv& env) : has_colours_(use_colour(true, env)) { take_over(); }

Dialog::~Dialog() {
  erase();
  hand_over();
}

Dialog::Size Dialog::size() const {
  winsize window{};
  if (::ioctl(screen, TIOCGWINSZ, &window) != 0 || window.ws_row == 0 || window.ws_col == 0) return {};
  return {window.ws_row, window.ws_col};
}

void Dialog::write(std::string_view text) { write_all(text); }

Key Dialog::read() {
  for (bool is_all = false;;) {
    std::string_view rest = sent_;
    const auto key = take_key(rest, is_all);
    sent_.erase(0, sent_.size() - rest.size());
    if (key == Key{Key::control, "z"}) {
      erase();
      hand_over();
      ::kill(0, SIGTSTP);  // as the terminal does: whoever waits for us stops, too
      take_over();
      return {Key::redraw};
    }
    if (key) return *key;

    pollfd input{.fd = keys, .events = POLLIN, .revents = 0};
    const int ready = ::poll(&input, 1, sent_.empty() ? look_ms : patience_ms);
    is_all = ready == 0;
    if (ready == 0 && sent_.empty() && size() != drawn_for_) return {Key::redraw};
    if (ready <= 0) continue;
    char piece[256];
    const ssize_t size = ::read(keys, piece, sizeof piece);
    if (size > 0) sent_.append(piece, static_cast<std::size_t>(size));
    if (size == 0) errno = EIO;
    if (size == 0 || (size < 0 && errno != EINTR && errno != EAGAIN)) fail("reading the terminal");
  }
}

}  // namespace orvane
