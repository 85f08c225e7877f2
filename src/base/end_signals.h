// The signals that ask a server to end. They are held back in every thread and fetched by `wait`,
// so that no code is ever interrupted by them. Make it before there is a second thread.
#pragma once

#include <csignal>
#include <string_view>

namespace orvane {

class EndSignals {
 public:
  EndSignals();

  // "ctrl-c", "hang-up" or "terminate"; empty after `end`.
  std::string_view wait() const;
  // Ends the waiting from within the program.
  void end() const;

 private:
  sigset_t signals_;
};

}  // namespace orvane
