// What is paid for is counted: how often each piece of work for a language model has failed, when
// it is tried again, and why it waits. A pass that asks a model in the background looks here before
// it does, so that no piece is paid for without end, and none holds up the others.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane {

enum class ModelPass { session_page, review, comparison };
const record::Names& names_of(ModelPass);

namespace model_work {

struct Piece {
  ModelPass
      pass;      // pages of sessions have a queue of their own, see sessions/consolidation_queue.h
  Uuid subject;  // the session; of a comparison the project
  Scope scope;
};

struct Failure {
  int attempts = 0;  // a refusal of everybody is none
  Micros failed_at = 0;
  std::optional<Micros> next_attempt_at{};  // nothing when it was given up
  std::string error{};
};
std::optional<Failure> find(db::Connection& db, const Piece& piece);
void fail(db::Connection& db, const Piece& piece, const Failure& failure);
// It is done, or begins anew.
void settle(db::Connection& db, const Piece& piece);

// A model has answered somebody since then.
bool has_answered_since(db::Connection& db, Micros time);

// For operators: all that has failed and waits, of all passes, and what was given up in the last
// week.
struct Waiting {
  std::string pass;
  std::string workspace;
  std::string project;
  std::optional<std::string> session_id;
  std::uint32_t attempts = 0;
  std::optional<std::string> next_attempt_at;
  std::string last_error;

  static const record::Table& table();
};
std::vector<Waiting> waiting(db::Connection& db, Micros now);

}  // namespace model_work
}  // namespace orvane
