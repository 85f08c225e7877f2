// Whose turn it is to ask a language model. People who wait go before background work, and no
// project takes every place.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "llm/model.h"

namespace orvane::llm {

struct SchedulerLimits {
  std::uint64_t max_concurrent = 0;  // 0: any number. From 2 on one place is kept for people.
  std::uint64_t max_background_per_project = 1;
  // People whose calls wait or run, 0: any number. Each holds a thread that others need for calls
  // that ask no model.
  std::uint64_t max_people = 0;
};

struct SchedulerReport {
  std::uint64_t max_concurrent = 0;
  std::uint64_t max_background_per_project = 0;
  std::uint64_t in_flight_foreground = 0;
  std::uint64_t in_flight_background = 0;
  std::uint64_t waiting_foreground = 0;
  std::uint64_t waiting_background = 0;

  static const record::Table& table();
};

class Scheduler {
  struct Visit;  // a call from its arrival to its end
  struct GiveBack {
    Scheduler* scheduler;
    void operator()(Visit* visit) const { scheduler->end(*visit); }
  };

 public:
  explicit Scheduler(SchedulerLimits limits) : limits_(limits) {}

  // Given back when it goes.
  using Turn = std::unique_ptr<Visit, GiveBack>;
  // Waits as long as it takes. Throws Stopped when the call is stopped before its turn, and an
  // LlmError at once when too many people are there already.
  Turn wait(const Call& call);

  SchedulerReport report() const;

 private:
  // Workspace and project. Calls that name none are one more project, without a limit of its own.
  using Project = std::pair<std::string, std::string>;
  struct Visit {
    bool is_foreground;
    Project project;
    bool has_turn = false;
    std::condition_variable_any turn_came{};
  };
  struct Share {
    std::uint64_t in_flight = 0;
    std::uint64_t last_served = 0;  // by the count of background calls so far
  };

  void end(Visit& visit);
  // All of these want the lock.
  void admit_waiting();
  Visit* next();
  void admit(Visit& visit);
  void forget(const Visit& visit);

  const SchedulerLimits limits_;
  mutable std::mutex lock_;
  std::list<Visit> visits_;
  std::map<Project, Share> shares_;
  std::uint64_t in_flight_foreground_ = 0;
  std::uint64_t in_flight_background_ = 0;
  std::uint64_t served_ = 0;
};

}  // namespace orvane::llm
