// Which project each agent works in, as its hook events tell: a call that names no project means
// that one.
//
// Agents often call without saying who they are. Then their project is a guess as soon as somebody works
// elsewhere, and they are told so: nobody should get another agent's texts, or write into its project.
//
// An agent that is silent for a weekend still works where it did: only its end, or too many others, make
// it forgotten. But it is not the one that calls without a name, for whoever calls has just reported
// something. So whoever was silent for `lifetime`, such as agents that crashed, makes no guess of a call.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/time.h"
#include "core/scope.h"
#include "core/settings/sessions.h"

namespace orvane {

// Who calls, as far as it is known. Empty texts are unknown.
struct CallerKey {
  std::string actor;    // ActorContext::identity_key
  std::string session;  // the agent's own

  bool is_empty() const { return actor.empty() && session.empty(); }
  auto operator<=>(const CallerKey&) const = default;
};

enum class ScopeSource {
  named,                    // the call says it
  session,                  // where the caller itself works
  shared_slot,              // where anybody worked last
  startup_seed,             // where somebody worked before the server started
  fallback,                 // the server's default: nobody works anywhere
  fallback_after_mismatch,  // the same, because only others are known to work somewhere
};
const record::Names& names_of(ScopeSource);

struct ActiveProject {
  Scope scope;
  ScopeSource source;
  bool may_be_anothers = false;      // a guess: nothing must be read or written there
  bool searches_everywhere = false;  // searches that name no project look into all of them
};

// Any number of threads may use it.
class ActiveProjects {
 public:
  using Clock = std::chrono::steady_clock;

  // `renew` finds or makes the server's default project again once somebody has moved or deleted it.
  using Renew = std::function<Scope()>;
  ActiveProjects(const AutoScopeSettings& settings, const Scope& fallback, Renew renew = {});

  // What a call means that names no project. A guess that the caller may not read is passed over, as if nobody
  // worked there.
  using MayRead = std::function<bool(const Scope&)>;
  ActiveProject of(const CallerKey& caller, Clock::time_point now = Clock::now(), const MayRead& may_read = {});

  // For the events of an agent's session.
  void works_in(const CallerKey& caller, const Scope& scope, bool searches_everywhere,
                Clock::time_point now = Clock::now());
  void has_ended(const CallerKey& caller);

  // Somebody uses a tool: agents without hooks show only by that that they work.
  void has_called(Micros now = now_micros()) { last_call_ = now; }
  Micros last_call() const { return last_call_; }

  // From before the server started: where somebody worked last, if that was within `lifetime`...
  void seed(const Scope& scope);
  std::chrono::seconds lifetime() const { return lifetime_; }
  // ...and sessions that have not ended, by their ids, with the time since they did something.
  void had_begun(const Uuid& session, const std::string& actor, const Scope& scope,
                 std::chrono::seconds silence = {});

  // For whoever moves and deletes projects: whether somebody did something there within `lifetime`.
  bool is_active(const Uuid& project, Clock::time_point now = Clock::now());
  void forget_project(const Uuid& project);
  void forget_workspace(const Uuid& workspace);
  void move_project(const Uuid& project, const Uuid& to_workspace);

 private:
  struct Place {
    Scope scope;
    bool searches_everywhere;
    Clock::time_point since;
  };

  // The likeliest first, and in the end the server's default.
  std::vector<ActiveProject> possible(const CallerKey& caller, Clock::time_point now);
  CallerKey key_of(const CallerKey& caller) const;
  void forget_surplus();
  void find_fallback();
  bool anyone_works_outside(const Uuid& project, const std::string& actor, Clock::time_point now) const;
  template <class Condition>
  void forget_if(Condition condition);

  const ActiveProjectMode mode_;
  const std::chrono::seconds lifetime_;
  const std::size_t most_places_;
  const Renew renew_fallback_;

  std::atomic<Micros> last_call_ = 0;
  std::mutex lock_;
  Scope fallback_;
  bool has_lost_fallback_ = false;
  std::map<CallerKey, Place> places_;  // sessions by their ids
  bool has_forgotten_ = false;         // somebody who may still be at work
  bool knows_callers_ = false;  // whether any event has said whose it is
  std::optional<Place> latest_;
  std::optional<Scope> seed_;
};

}  // namespace orvane
