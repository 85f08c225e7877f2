// Which calls of language models the sessions of a project made, and what they cost.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/agent_kind.h"
#include "core/scope.h"
#include "store/people/ownership.h"
#include "store/sessions/usage.h"

namespace orvane::usage {

struct Filter {
  std::string text{};  // in the names of calls, models and agents
  std::optional<std::string> model{};
  std::optional<AgentKind> agent{};
  std::optional<Uuid> session{};
  std::optional<Micros> from{};
  std::optional<Micros> until{};
  std::optional<std::string> turn{};
  std::optional<std::string> tool{};
  bool only_signals = false;  // calls worth a look, see `signal_of`
  bool is_latest_first = false;  // else the largest
  std::uint64_t offset = 0;
};

struct ListedCall : Call {
  Uuid session;
  AgentKind agent;
  Micros observed_at;
};

constexpr std::size_t listed_calls = 50, listed_tools = 16;

struct Report {
  std::vector<ListedCall> calls{};  // at most `listed_calls`
  // All, whatever the filter.
  std::uint64_t total_calls = 0;
  Tokens total{};
  // Those that match it.
  std::uint64_t matched_calls = 0;
  std::uint64_t matched_tokens = 0;

  // Three times what a call has on average; nothing while there are too few to tell.
  std::optional<std::uint64_t> outlier() const;
};

// With `session`, of that one alone.
Report report(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
              const std::optional<Uuid>& session, const Filter& filter);

enum class Signal { none, above_average, large_context, long_output };
Signal signal_of(const Tokens& tokens, const Report& report);

std::uint64_t sum(const Tokens& tokens);

// --- By agent --------------------------------------------------------------------------------------

struct AgentUsage {
  AgentKind agent;
  std::uint64_t sessions = 0;
  std::uint64_t open_sessions = 0;
  std::uint64_t reporting_sessions = 0;  // that told what they used
  std::uint64_t calls = 0;
  Tokens tokens{};
};
// The busiest first; only `agent` with one.
std::vector<AgentUsage> by_agent(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                                 const std::optional<AgentKind>& agent = {});

}  // namespace orvane::usage
