// Takes in the events that agents report: `POST /hook` one, `POST /hook/batch` up to 256.
//
// A status of 2xx says that an event is in the database or that nobody wants it. Its sender keeps
// it until then; 429 and 5xx ask for it again.
#pragma once

#include <atomic>
#include <cstddef>
#include <optional>
#include <string_view>
#include <variant>

#include "base/http_router.h"
#include "core/ingest_counts.h"
#include "hooks/rate_limiter.h"
#include "hooks/subagents.h"
#include "hooks/tracker.h"

namespace orvane::hooks {

// Any number of threads may use it.
class Ingest {
 public:
  explicit Ingest(const Services& services);

  http::Response take_one(const http::Request& request);
  http::Response take_batch(const http::Request& request);

  const IngestCounts& counts() const { return counts_; }

 private:
  // Of an event that is not stored.
  struct Refusal {
    std::optional<Outcome> outcome{};  // without one, the event is to come again
    std::string_view text;             // what its sender is told
    bool is_full = false;              // so would be every other event now
  };
  class InFlight;
  struct Batch;

  std::variant<Event, Refusal> admit(const HookQuery& query, json::Value payload, const Caller& caller,
                                     const InFlight& request);
  // Nothing when the event is wanted.
  std::optional<Refusal> drop(Event& event, const Caller& caller);
  bool is_on_drop_list(const Event& event) const;
  void store(Batch& batch, const http::Request& request);
  void count(Outcome outcome, const Event& event);

  const IngestSettings& settings_;
  const Sanitizer& sanitizer_;
  Tracker tracker_;
  Subagents subagents_;
  IngestCounts counts_;
  RateLimiter limiter_;
  std::atomic<std::size_t> in_flight_ = 0;
};

// `ingest` must outlive the routes.
http::Router routes(Ingest& ingest);

}  // namespace orvane::hooks
