// Reviews sessions some time after they have ended, project by project, without anybody asking for
// it.
//
// Each session has its turn once. What fails is tried again after the others, and a model that is
// away costs none of them their turn.
#pragma once

#include <chrono>
#include <optional>
#include <stop_token>

#include "knowledge/reviews/improver.h"
#include "store/learning/model_work.h"
#include "store/learning/review_claims.h"
#include "store/projects/projects.h"

namespace orvane::knowledge {

class ReviewSchedule {
 public:
  // All of them have to outlive it.
  ReviewSchedule(Store& store, Improver& improver, const AutoImproveSettings& settings)
      : store_(store), improver_(improver), settings_(settings) {}

  // How long to wait from one round to the next. Nothing where the settings want none.
  static std::optional<std::chrono::seconds> interval(const AutoImproveSettings& settings);

  // One round. The first also says which reviews the last run of the server left undone.
  void run(const std::stop_token& stop);

 private:
  using Candidate = review_claims::Candidate;

  void begin();
  // Both return false when the rest of the round is of no use: the server ends, or the model
  // refuses everybody.
  bool compare_sessions(const projects::Project& project, const std::stop_token& stop);
  bool review(const projects::Project& project, const Candidate& candidate,
              const std::stop_token& stop);
  void settle(const model_work::Piece& piece);
  // Notes a failure. What failed before `since` was another piece. Returns false when all others
  // would fail too.
  bool may_go_on(const model_work::Piece& piece, Micros since, const std::exception& error,
                 std::string_view what);

  Store& store_;
  Improver& improver_;
  const AutoImproveSettings& settings_;
  bool has_begun_ = false;
  int refusals_ = 0;  // in a row, in this round
};

}  // namespace orvane::knowledge
