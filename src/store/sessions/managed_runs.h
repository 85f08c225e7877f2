// Managed runs: each is one agent that `orvane run` has started in a workstream. A workstream has one at a time; its
// launcher holds it by a lease, so that a machine without power does not keep it for ever.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "store/sessions/workstreams.h"

namespace orvane::managed_runs {

// Launchers renew theirs three times as often.
constexpr Micros lease = 90 * micros_per_second;
// Hooks only do so when their agent does something, see attached_runs.h. Their runs are known by this owner.
constexpr Micros longest_silence = micros_per_day;
constexpr std::string_view attached_owner = "hook-attach:";
std::string is_attached(std::string_view run);

// The condition for a run whose agent may still be at work. `run` is its table in the statement, `now` a parameter
// there. What lies further ahead than a lease lasts comes from a clock that was wrong.
std::string is_live(std::string_view run, int now);

// --- Beginning one -------------------------------------------------------------------------------

struct Start {
  workstreams::Checkout checkout;
  std::string directory;
  AgentKind agent;
  // The one that worked there last is taken in its place, if it is among these.
  std::vector<AgentKind> available{};
  std::string lease_owner;  // whom others are told of
  std::optional<std::string> workstream{};  // else the current one
  std::optional<std::string> new_workstream{};
  bool takes_over = false;    // from a launcher that is gone
  bool begins_afresh = false;  // without the agent's last session
  // Its user has chosen the project: what the agent does belongs there, whatever its directory says.
  bool keeps_project = false;
};

struct Session {
  AgentKind agent;
  std::string native_session_id;

  static const record::Table& table();
};

// As people see it.
struct Project {
  Uuid workspace_id;
  Uuid project_id;
  std::string workspace;
  std::string project;

  bool operator==(const Project&) const = default;
  static const record::Table& table();
};

struct Started {
  Uuid run_id;
  Uuid workstream_id;
  std::string workstream_name;
  AgentKind resolved_agent;
  std::optional<std::string> native_session_id{};     // to go on with
  std::optional<std::string> source_cursor{};         // how far that has been read
  bool is_session_empty = false;                      // nobody has said anything there: its agent may not have kept it
  std::optional<Session> previous_native_session{};  // that was the last, if the agent does not go on with it
  bool may_adopt_existing_session = false;           // nobody has worked there yet
  std::vector<std::string> sessions_elsewhere{};     // the agent's latest in other workstreams, which go on there
  // Only where it was chosen by its id. Launchers remember that, and it makes the server necessary for them.
  std::optional<Project> resolved_project{};

  static const record::Table& table();
};

// Throws a StoreError where the workstream is busy, missing, or there already.
Started start(db::Connection& db, const Start& start, Micros now);

// --- While it lasts ------------------------------------------------------------------------------

struct Run {
  Uuid id;
  Uuid workstream;
  std::string workstream_name;
  Scope project;
  std::optional<std::string> owner;
  AgentKind agent;
  std::optional<std::string> session;  // the agent's own id for it
  bool is_linked;                      // that one was told by the agent's hooks
  bool is_told;                        // it knows what the others did
  std::string state;
  std::int64_t through;  // the last event at its start
  std::optional<AgentKind> previous_agent;  // which worked last, where that is another one
  bool keeps_project;                       // see Start
  bool has_launcher;                        // else see attached_runs.h

  bool is_active() const { return state == "active"; }
};
// Nothing for those who may not see it.
std::optional<Run> find(db::Connection& db, const Uuid& run, const OwnerVisibility& who);

// Also when the machine slept, unless another run has begun since. False when this one is over.
bool renew(db::Connection& db, const Uuid& run, Micros now);
void cancel(db::Connection& db, const Uuid& run, Micros now);

// In which agents may still be at work, whether they say something or not.
std::set<Uuid> sessions_at_work(db::Connection& db, Micros now);

// The agent works in this session from now on. Nothing when the run is over, or another agent's: whatever agents leave
// running keeps the name of theirs.
std::optional<Run> join(db::Connection& db, const Uuid& run, const OwnerVisibility& who, AgentKind agent,
                        std::string_view session, Micros now);

// What others did in the workstream until the run began, that the session has not heard of. Nothing once it was told.
std::vector<workstreams::Event> news_for(db::Connection& db, const Run& run, const std::optional<std::string>& session);

// The agent gets to read all until `sequence` in that session. Of what it forgets, or was told before anybody knew the
// session, it hears again in its next run.
// Returns what it had read before, for `take_back`.
std::int64_t tell(db::Connection& db, const Run& run, const std::optional<std::string>& session, std::int64_t sequence);
void take_back(db::Connection& db, const Uuid& run, std::string_view session, std::int64_t read_before);

// --- What comes of it ----------------------------------------------------------------------------

struct Yield {
  std::optional<std::string> session{};  // from which the events are; else the run's
  std::optional<std::string> source_cursor{};
  std::vector<workstreams::NewEvent> events{};
  bool is_complete = true;  // the run is over, and this is the session to go on with
  std::optional<std::int32_t> exit_code{};
};
struct Kept {
  std::uint64_t imported_events = 0;
  std::int64_t latest_sequence = 0;

  static const record::Table& table();
};
// Takes it whenever it comes: after a nap or an outage too, when others have worked in the workstream since. Then
// they keep their place. The same again changes nothing.
Kept keep(db::Connection& db, const Run& run, const Yield& yield, Micros now);

}  // namespace orvane::managed_runs
