// Follows the sessions of agents by the events that they report.
#pragma once

#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "auth/auth_state.h"
#include "core/active_projects.h"
#include "core/caller.h"
#include "core/sanitize.h"
#include "core/settings.h"
#include "hooks/deliveries.h"
#include "hooks/event.h"
#include "hooks/session_end.h"
#include "store/store.h"

namespace orvane::hooks {

struct Services {
  Store& store;
  const Config& config;
  AuthState& auth;
  ActiveProjects& active_projects;
  const Sanitizer& sanitizer;
  Wiki& wiki;
  SessionEnds& ends;
  Deliveries& deliveries;
  std::optional<std::string> home{};  // of the user: no checkout, even if somebody works there

  work::Ground ground() const { return {store.new_projects(), home}; }
};

// What became of an event. For its sender all of these are final.
enum class Outcome {
  stored,
  replayed,     // it was there already
  resumed,      // the same, but something that follows from it was missing until now
  ignored_end,  // of a session that isn't there, or has ended
  dropped_policy,
  dropped_subagent,
  dropped_unauthorized,
  dropped_collision,
  dropped_invalid,
};
const record::Names& names_of(Outcome);
// For its sender.
std::string_view text_of(Outcome);

// Any number of threads may use it. The store takes events in the order in which they come, so
// those of one session stay in theirs.
class Tracker {
 public:
  explicit Tracker(const Services& services) : services_(services) {}

  // When this returns, the event and all that follows from it is safe. Its session and what it says of
  // tokens are stored in the same transaction, so that a server which is killed has all of it or
  // nothing. Only what a session leaves behind comes after it, see SessionEnds: a kill in between
  // leaves the event's key open, and its sender brings it again.
  //
  // Throws sessions::OtherAgent, and for every other failure the event is to come again.
  Outcome process(const Event& event, const Caller& caller);

  // The same for many events in their order. They share transactions, which take most of the time that
  // an event costs. Adds what became of each to `outcomes`, and throws when one is to come again: those
  // before it are done, those behind it were not looked at. Sessions of other agents are collisions.
  void process(std::span<const Event> events, const Caller& caller, const std::stop_token& stop,
               std::vector<Outcome>& outcomes);

  // Nothing of the event's session is stored from now on, not even after a restart.
  void keep_out(const Event& event, const Caller& caller) const;

 private:
  struct Arrival;

  Arrival arrival_of(const Event& event, const Caller& caller) const;
  // In one transaction. Stops after the first that fails.
  void store(std::span<Arrival> arrivals) const;
  void store(db::Connection& db, Arrival& arrival) const;
  // Does what follows from it, or throws why it is not in the database.
  Outcome finish(const Arrival& arrival) const;
  void finish_end(const Arrival& arrival) const;
  Scope project_of(db::Connection& db, const Event& event, const Uuid& session, const work::Worker& worker) const;

  const Services services_;
};

}  // namespace orvane::hooks
