// Which sessions a project has. Nobody is shown the sessions of others.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "core/scope.h"
#include "store/people/ownership.h"

namespace orvane::sessions {

// Whether other sessions than this one worked in the project, but none of them in the directory or below it.
bool is_strange_to(db::Connection& db, const Scope& project, std::string_view directory,
                   const std::optional<Uuid>& session);

// Sessions that began since then and have not ended, the newest first, each with the project in which it
// did something last.
struct AtWork {
  Uuid session;
  std::optional<std::string> owner;
  Scope scope;
  Micros last_at;
};
std::vector<AtWork> at_work(db::Connection& db, Micros since, std::uint64_t limit);

std::optional<Uuid> latest_ended(db::Connection& db, const Scope& project,
                                 const OwnerVisibility& viewer);

// Where most of what the session did belongs. It may have begun elsewhere.
std::optional<Scope> main_project(db::Connection& db, const Uuid& session);

// --- Lists ---------------------------------------------------------------------------------------

// As agents and people get it, in JSON.
struct Entry {
  struct Consolidation {  // the last one
    std::string state;
    std::uint32_t attempts;
    static const record::Table& table();
  };
  struct Usage {
    std::uint64_t input_tokens;
    std::uint64_t output_tokens;
    std::uint64_t cache_write_tokens;
    std::uint64_t cache_read_tokens;
    std::optional<std::string> model;
    static const record::Table& table();
  };

  std::string session_id;
  std::optional<std::string> cwd;
  AgentKind agent_kind;
  std::string started_at;
  std::optional<std::string> ended_at;  // not once it went on
  std::uint64_t observation_count;      // in this project
  std::optional<std::string> actor_user;
  std::optional<std::string> display_name;  // as its agent calls it
  std::optional<Consolidation> consolidation;
  std::optional<Usage> usage;

  static const record::Table& table();
};

// A session is found and listed in each project in which it did something, and where it began.
std::optional<Entry> entry(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                           const Uuid& session);

enum class State { any, open, ended };
struct Filter {
  State state = State::any;
  std::optional<AgentKind> agent{};
  bool is_busiest_first = false;  // else the newest
};
std::vector<Entry> list(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                        const Filter& filter, std::int64_t limit, std::int64_t offset = 0);

struct AgentCount {
  AgentKind agent;
  std::uint64_t sessions;
  // Of which more than one program told: our hooks and an extension, or two extensions.
  std::optional<std::uint64_t> mixed_capture_sessions{};  // older servers don't say it
  static const record::Table& table();
};
// Whether anybody has worked there, whoever may see it.
bool is_used(db::Connection& db, const Scope& project);
// Of all sessions that began in the project; the busiest agent first.
std::vector<AgentCount> count_by_agent(db::Connection& db, const Scope& project);

}  // namespace orvane::sessions
