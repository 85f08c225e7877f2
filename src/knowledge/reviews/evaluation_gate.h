// A check of the operator's own that changes of instruction pages have to pass before anybody sees
// them: a command, or a look at the form of the page.
//
// The command reads {"path", ..., "before_body", "after_body"} and answers {"passed": true},
// perhaps with "score_before", "score_after" and a "reason". Whatever goes wrong refuses the one
// proposal.
#pragma once

#include <stop_token>
#include <string>
#include <vector>

#include "core/sanitize.h"
#include "core/scope.h"
#include "knowledge/reviews/proposal_checks.h"
#include "store/store.h"

namespace orvane::knowledge {

enum class EvaluationStatus { success, rejected, failure, timeout };
const record::Names& names_of(EvaluationStatus);

struct Evaluation {
  Uuid eval_id = Uuid::generate();
  std::string target_path;
  std::string checker_name;
  std::string checker_invocation_digest;
  std::string proposal_sha256;  // of what the checker was given
  std::string before_body_sha256;
  std::string after_body_sha256;
  std::optional<std::string> materialized_base_body_sha256;
  EvaluationStatus status = EvaluationStatus::failure;
  std::optional<bool> passed;
  std::optional<double> score_before;
  std::optional<double> score_after;
  std::optional<std::string> reason;

  static const record::Table& table();
};

// Takes out of the accepted proposals those that don't pass. Returns one result for each that was
// checked. Throws ProgramEnded when the server ends.
std::vector<Evaluation> evaluate(Store& store, const Scope& scope,
                                 const AutoImproveEvalSettings& settings,
                                 const Sanitizer& sanitizer, CheckedProposals& proposals,
                                 const std::stop_token& stop);

}  // namespace orvane::knowledge
