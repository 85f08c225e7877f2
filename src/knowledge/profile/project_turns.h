// Long work on projects: one run at a time for each of them, and a few at once in all. The others
// wait in the order in which they came.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <stop_token>

#include "core/scope.h"

namespace orvane::knowledge {

class ProjectTurns {
  struct Visit {
    Scope project;
    bool has_turn = false;
  };
  struct GiveBack {
    ProjectTurns* turns;
    void operator()(Visit* visit) const { turns->end(visit); }
  };

 public:
  explicit ProjectTurns(std::uint64_t at_once) : at_once_(at_once) {}

  // Given back when it goes.
  using Turn = std::unique_ptr<Visit, GiveBack>;
  // Waits as long as it takes; null when the caller is stopped before its turn. Whoever waits for
  // another run of the project takes no place away from other projects.
  Turn wait(const Scope& project, const std::stop_token& stop);

 private:
  void end(const Visit* visit);
  void admit_waiting();  // wants the lock

  const std::uint64_t at_once_;
  std::mutex lock_;
  std::condition_variable_any turn_came_;
  std::list<Visit> visits_;  // in the order in which they came
};

}  // namespace orvane::knowledge
