// What a model learns from finished work for next time:
//
//   const ReviewReport report =
//       review_session({store, model, config, config.auto_improve, sanitizer}, scope, session);
//
// It only proposes, and writes nothing. Whoever asks for a review decides what becomes of its
// proposals; those with `needs_person` wait for a person, whatever the policy.
#pragma once

#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "core/settings.h"
#include "knowledge/error.h"
#include "knowledge/reviews/context.h"
#include "knowledge/reviews/evaluation_gate.h"
#include "llm/model.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {

struct Reviewing {
  Store& store;
  llm::Model& model;
  const Config& config;
  const AutoImproveSettings& settings;  // of the configuration, or of whoever asks
  const Sanitizer& sanitizer;
  bool is_awaited = false;  // by somebody
  std::stop_token stop{};
};

struct ReviewReport {
  std::string label;              // the session's id, or "experience:3-sessions"
  std::string provider = "none";  // where no model was asked
  std::string model = "none";
  std::string summary{};
  std::vector<ReviewProposal> proposals{};
  std::vector<RejectedCandidate> rejected_candidates{};
  std::vector<Evaluation> evaluations{};
  std::vector<std::string> warnings{};
  std::uint64_t estimated_input_tokens = 0;
  std::vector<Uuid> compared{};  // sessions, where it was about several

  bool has_asked() const { return provider != "none"; }
};

// Throws a ReviewError, or what the model throws.
ReviewReport review_session(const Reviewing& reviewing, const Scope& scope, const Uuid& session);

// --- What all reviews share ----------------------------------------------------------------------

// How much of a request is left beside its system prompt and the form of the answer. In bytes, of
// which four make a token.
std::size_t room_for_prompt(std::uint64_t tokens, std::string_view system);
std::uint64_t estimate_tokens(std::string_view system, std::string_view prompt);

struct ReviewQuestion {
  llm::Workload workload;
  Scope scope;
  std::string system;
  std::string prompt;
  ReviewMaterial material;
  std::set<std::string> patchable_paths;  // that stand in the prompt
  std::vector<sessions::Session> told;    // the newest first
  bool is_by_tools_alone = false;         // nobody said anything in them

  bool is_about_one() const { return told.size() == 1; }
};

// Asks the model, and puts into the report what may be proposed. `kind` begins its summary.
void answer_question(const Reviewing& reviewing, ReviewQuestion question, std::string_view kind,
                     ReviewReport& report);

}  // namespace orvane::knowledge
