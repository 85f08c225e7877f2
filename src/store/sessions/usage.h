// What sessions use of language models.
//
// Agents report running totals, again and again: whatever is reported, counts only grow.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::usage {

struct Tokens {
  std::uint64_t input = 0;  // without those read from the cache
  std::uint64_t output = 0;
  std::uint64_t cache_write = 0;
  std::uint64_t cache_read = 0;
};

// What a tool has to do with a call of a model.
enum class ToolRelation {
  requested,  // the answer asked for it
  input,      // its result was given to the model
  turn,       // it ran in the same turn
};
const record::Names& names_of(ToolRelation);

struct Tool {
  std::string id;
  std::string name;
  ToolRelation relation;
  std::optional<bool> is_error{};  // unknown without it
};

// Of a model, by the agent's own id of the call.
struct Call {
  std::string id;
  Tokens tokens;
  std::optional<std::string> model{};
  std::optional<std::string> turn{};
  std::optional<std::string> response{};
  std::optional<Micros> answered_at{};
  std::vector<Tool> tools{};
};

// The session's total becomes that of all its calls.
void add_calls(db::Connection& db, const Uuid& session, const std::vector<Call>& calls, Micros now);

// For agents that report only totals.
void set_total(db::Connection& db, const Uuid& session, const Tokens& total,
               const std::optional<std::string>& model, Micros now);

}  // namespace orvane::usage
