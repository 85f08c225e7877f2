// Workstreams: lines of work in one checkout that go on when the agent changes. They hold what was said and done in
// the sessions of those agents that `orvane run` has started, and belong to whoever works there: in containers the
// checkouts of all people have the same path.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "core/scope.h"
#include "store/people/ownership.h"
#include "store/words/stopwords.h"

namespace orvane::workstreams {

// The condition by which every statement chooses them. `workstream` is its table there; the visibility is bound to
// two parameters in a row.
std::string visible_workstream(std::string_view workstream, int first_parameter);

struct Checkout {
  Scope project;
  std::string repository;  // digests that name it, and the one of its working trees
  std::string tree;        // alone tells the checkout: an agent may make the repository only now
  std::optional<std::string> owner{};  // ActorContext::identity_key

  // Whoever may see the work of all still goes on with their own.
  OwnerVisibility visibility() const { return {.owner = owner}; }
};

// At most 128 characters, in one line and without slashes.
bool is_name(std::string_view name);

struct Named {
  Uuid id;
  std::string name;
};
// The one of the name; without one the current one.
std::optional<Named> find(db::Connection& db, const Checkout& checkout, const std::optional<std::string>& name);

// --- Lists ---------------------------------------------------------------------------------------

struct Summary {
  Uuid workstream_id;
  std::string name;
  std::string created_at;
  std::string last_active_at;
  bool current;  // the next run goes on there
  std::vector<AgentKind> linked_harnesses;

  static const record::Table& table();
};
// The current one, then the latest.
std::vector<Summary> recent(db::Connection& db, const Checkout& checkout, std::uint64_t limit, std::uint64_t offset);

// Whose sessions go on there, the latest first.
std::vector<AgentKind> agents_of(db::Connection& db, const Uuid& workstream);

// With where it is.
struct Placed : Summary {
  std::string workspace;
  std::string project;
  std::string cwd;
  std::string worktree_fingerprint;
  Uuid project_id;
  std::optional<AgentKind> last_agent;  // that was started there, whatever came of it

  static const record::Table& table();
};
// In all checkouts, the one chosen last first.
std::vector<Placed> everywhere(db::Connection& db, const OwnerVisibility& who, std::uint64_t limit);

struct Renamed {
  Uuid workstream_id;
  std::string from;
  std::string to;

  static const record::Table& table();
};
// Throws a StoreError for a name that is none, or taken, and for a workstream that isn't there.
Renamed rename(db::Connection& db, const Checkout& checkout, const std::variant<Uuid, std::string>& workstream,
               std::string_view to);

// Those of a checkout that was moved follow it, unless somebody has begun others there.
void move_here(db::Connection& db, const Checkout& checkout, std::string_view former_tree);

// Nothing for those who may not see it.
std::optional<Scope> project_of(db::Connection& db, const Uuid& workstream, const OwnerVisibility& who);

// --- Events --------------------------------------------------------------------------------------

enum class EventKind { message, tool_call, tool_result, compaction, checkpoint, annotation };
const record::Names& names_of(EventKind);

struct NewEvent {
  std::string event_id;  // names it for ever
  AgentKind agent;
  std::string native_session_id;  // by which the agent names its session
  std::optional<std::string> source_record_id{};
  EventKind kind;
  std::optional<std::string> role{};
  std::string content;
  std::optional<std::string> occurred_at{};
  json::Value metadata{};

  static const record::Table& table();
};
struct Event : NewEvent {
  std::int64_t sequence = 0;  // in its workstream, from 1 on

  static const record::Table& table();
};

// The latest, or the latest before one; the newest first.
std::vector<Event> latest(db::Connection& db, const Uuid& workstream, std::optional<std::int64_t> before,
                          std::uint64_t limit);
// The best first. Without anything to search for, the latest.
std::vector<Event> search(db::Connection& db, const Uuid& workstream, std::string_view text, std::uint64_t limit,
                          const Stopwords& stopwords);

// What the agent's session has not been told until `through`: all but its own. At most the last `limit`, in their order.
std::vector<Event> untold(db::Connection& db, const Uuid& workstream, AgentKind agent, std::string_view session,
                          std::int64_t through, std::uint64_t limit);

// The sessions that it knows, as their agents name them.
std::vector<std::string> sessions_of(db::Connection& db, const Uuid& workstream);
// When the last event of one of them was taken in; nothing where there is none.
std::optional<Micros> last_kept(db::Connection& db, const Uuid& workstream, std::string_view session);

// The last that there ever was.
std::int64_t last_sequence(db::Connection& db, const Uuid& workstream);
// In their order. Leaves out what is there. Returns how many are new.
std::uint64_t add(db::Connection& db, const Uuid& workstream, const std::vector<NewEvent>& events, Micros now);

// Takes a session out of all of them. Call it while that is still there.
void forget(db::Connection& db, const Uuid& session);

}  // namespace orvane::workstreams
