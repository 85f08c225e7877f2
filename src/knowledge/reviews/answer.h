// What a model answers when it is asked what should be written down for next time. All of it is
// outside input: see knowledge/reviews/proposal_checks.h.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "knowledge/reviews/anchored_edits.h"

namespace orvane::knowledge {

struct ReviewEvidence {
  std::string page;  // or whatever else the words are from
  std::string quote;

  static const record::Table& table();
};

// Texts stay as the model wrote them, so that an odd word costs one proposal and not the answer.
struct ReviewProposal {
  std::string operation = "create_or_update";
  std::string path;
  std::string title;
  std::string kind;  // "gotcha", "rule"
  float confidence = 0;
  std::string rationale;
  std::vector<ReviewEvidence> evidence;
  std::string body_markdown;            // after the checks, the whole page; also of a patch
  std::string edit_mode = "full_page";  // or "patch"
  std::vector<AnchoredEdit> edits;
  std::optional<std::string> expected_base_body_sha256;  // of the page that a patch was made for

  // Not the model's to say: why policy must not accept it, but only a person may.
  std::optional<std::string> needs_person{};

  static const record::Table& table();
};

struct RejectedCandidate {
  std::string reason;  // "duplicate_existing_path"
  std::string evidence;
  std::optional<std::string> target_path{};
  std::optional<std::string> kind{};
  std::optional<std::string> operation{};
  std::optional<std::string> edit_mode{};

  static RejectedCandidate of(const ReviewProposal& proposal, std::string_view reason,
                              std::string evidence);
  static const record::Table& table();
};

struct ReviewAnswer {
  std::string summary;
  std::vector<ReviewProposal> proposals;
  std::vector<RejectedCandidate> rejected_candidates;

  static const record::Table& table();
  // What the model is told.
  static json::Value schema();
};

}  // namespace orvane::knowledge
