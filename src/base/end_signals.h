// The signals that ask a program to end.
#pragma once

#include <csignal>
#include <functional>
#include <string_view>
#include <thread>

namespace orvane {

// For servers. The signals are held back in every thread and fetched by `wait`, so that no code is
// ever interrupted by them. Make it before there is a second thread.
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

// Holds them back for as long as it lives. What comes meanwhile counts afterwards.
class Uninterrupted {
 public:
  Uninterrupted();
  Uninterrupted(const Uninterrupted&) = delete;
  Uninterrupted& operator=(const Uninterrupted&) = delete;
  ~Uninterrupted();

 private:
  sigset_t before_;
};

// Does something before one of them ends the program, for as long as it lives.
class BeforeTheEnd {
 public:
  // `act` runs in a thread of its own, while the others go on. A second Ctrl-C doesn't wait for it.
  explicit BeforeTheEnd(std::function<void()> act);
  BeforeTheEnd(const BeforeTheEnd&) = delete;
  BeforeTheEnd& operator=(const BeforeTheEnd&) = delete;
  ~BeforeTheEnd();

 private:
  void end(int signal) const;

  const std::function<void()> act_;
  sigset_t ends_;
  sigset_t before_;
  std::thread waiting_;
};

}  // namespace orvane
