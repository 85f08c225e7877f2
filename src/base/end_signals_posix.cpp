/*
 * Blocks the ending signals and fetches them with sigwait, so that they are handled in ordinary
 * code and not in a handler. EndSignals and BeforeTheEnd also use SIGUSR1, as a message from the
 * program itself that the waiting is over. A thread inherits the mask of the one that starts it,
 * so blocking has to come before other threads are started.
 */
#include <signal.h>
#include <unistd.h>

#include "base/end_signals.h"

namespace orvane {

EndSignals::EndSignals() {
  sigemptyset(&signals_);
  sigaddset(&signals_, SIGINT);
  sigaddset(&signals_, SIGTERM);
  sigaddset(&signals_, SIGUSR1);
  // The terminal is closed, unless `nohup` told us to stay.
  struct sigaction hang_up = {};
  if (::sigaction(SIGHUP, nullptr, &hang_up) == 0 && hang_up.sa_handler == SIG_DFL)
    sigaddset(&signals_, SIGHUP);
  pthread_sigmask(SIG_BLOCK, &signals_, nullptr);
}

std::string_view EndSignals::wait() const {
  int signal = 0;
  while (sigwait(&signals_, &signal) != 0) {
  }
  switch (signal) {
    case SIGUSR1:
      return "";
    case SIGINT:
      return "ctrl-c";
    case SIGHUP:
      return "hang-up";
    // Only SIGTERM is left: `signals_` holds nothing else.
    default:
      return "terminate";
  }
}

void EndSignals::end() const {
  ::kill(::getpid(), SIGUSR1);
}

Uninterrupted::Uninterrupted() {
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, &before_);
}

Uninterrupted::~Uninterrupted() {
  pthread_sigmask(SIG_SETMASK, &before_, nullptr);
}

BeforeTheEnd::BeforeTheEnd(std::function<void()> act) : act_(std::move(act)) {
  sigemptyset(&ends_);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction known = {};
    const bool is_ignored = ::sigaction(signal, nullptr, &known) == 0 && known.sa_handler == SIG_IGN;
    if (!is_ignored) sigaddset(&ends_, signal);
  }
  sigset_t held = ends_;
  sigaddset(&held, SIGUSR1);  // from our destructor
  // Before the thread starts, so that it inherits the mask. A signal that reached it unblocked
  // would end the program before `act_` ran.
  pthread_sigmask(SIG_BLOCK, &held, &before_);
  waiting_ = std::thread([this, held] {
    int signal = 0;
    while (sigwait(&held, &signal) != 0) {
    }
    if (signal != SIGUSR1) end(signal);
  });
}

BeforeTheEnd::~BeforeTheEnd() {
  ::pthread_kill(waiting_.native_handle(), SIGUSR1);
  waiting_.join();
  // Ours comes first, though another one came before it.
  constexpr timespec at_once{};
  // A signal that is still pending would strike when the old mask returns below. It is fetched
  // here without waiting, so that `act_` runs first, now in the destroying thread.
  if (const int signal = ::sigtimedwait(&ends_, nullptr, &at_once); signal > 0) end(signal);
  pthread_sigmask(SIG_SETMASK, &before_, nullptr);
}

void BeforeTheEnd::end(int signal) const {
  // Whoever presses Ctrl-C twice doesn't want to wait. A terminal that is closed may tell so twice, too.
  sigset_t impatience;
  sigemptyset(&impatience);
  sigaddset(&impatience, SIGINT);
  pthread_sigmask(SIG_UNBLOCK, &impatience, nullptr);
  act_();
  // With the signal let through again, the `kill` below has its usual effect, and the parent sees
  // which signal ended the program.
  pthread_sigmask(SIG_UNBLOCK, &ends_, nullptr);
  ::kill(::getpid(), signal);
}

}  // namespace orvane
