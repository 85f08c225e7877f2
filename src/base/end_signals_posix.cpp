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

}  // namespace orvane
