// Notes what agents and people do with the pages that they are shown, so that these are kept and found again.
// All of it is written beside the calls: none waits for it, and none fails for it.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "base/workers.h"
#include "core/active_projects.h"
#include "core/settings/retrieval.h"
#include "store/store.h"

namespace orvane::knowledge {

class RecallNotes {
 public:
  using Clock = std::chrono::steady_clock;

  // Uses both as long as it lives.
  RecallNotes(Store& store, const RetrievalSettings& settings)
      : store_(store), settings_(settings) {}

  // Somebody was shown these pages. Whoever looks at one again and again counts once a minute.
  void shown(const std::vector<Uuid>& pages, const CallerKey& caller,
             Clock::time_point now = Clock::now());

  // An agent searched, and found these pages.
  void searched(const CallerKey& caller, const Scope& scope, std::string_view query,
                std::unordered_set<Uuid> pages, Clock::time_point now = Clock::now());
  // It has read one of them, or said whether the page helped. That counts for similar searches, if
  // the agent may write to the project.
  void used(const CallerKey& caller, const Viewer& viewer, const Scope& scope, const Uuid& page,
            bool helped, Clock::time_point now = Clock::now());

  // `failure` is what the log shows.
  void write(std::string_view operation, std::string_view failure,
             std::function<void(db::Connection&)> body);

 private:
  struct LastSearch {
    Scope scope;
    std::string query;
    std::unordered_set<Uuid> pages;
    Clock::time_point at;
  };

  Store& store_;
  const RetrievalSettings& settings_;

  std::mutex lock_;
  std::map<std::pair<Uuid, std::string>, Clock::time_point> counted_;  // by page and actor
  std::map<CallerKey, LastSearch> searches_;

  Workers writing_{"orvane-recall", 1};  // its jobs use the store
};

}  // namespace orvane::knowledge
