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

BeforeTheEnd::BeforeTheEnd(std::function<void()> act) {
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction known = {};
    const bool is_ignored = ::sigaction(signal, nullptr, &known) == 0 && known.sa_handler == SIG_IGN;
    if (!is_ignored) sigaddset(&ends, signal);
  }
  sigset_t held = ends;
  sigaddset(&held, SIGUSR1);  // from our destructor
  pthread_sigmask(SIG_BLOCK, &held, &before_);
  waiting_ = std::thread([ends, held, act = std::move(act)] {
    int signal = 0;
    while (sigwait(&held, &signal) != 0) {
    }
    if (signal == SIGUSR1) return;
    pthread_sigmask(SIG_UNBLOCK, &ends, nullptr);
    act();
    ::kill(::getpid(), signal);
  });
}

BeforeTheEnd::~BeforeTheEnd() {
  ::pthread_kill(waiting_.native_handle(), SIGUSR1);
  waiting_.join();
  pthread_sigmask(SIG_SETMASK, &before_, nullptr);
}

}  // namespace orvane
