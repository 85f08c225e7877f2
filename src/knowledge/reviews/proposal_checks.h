// Which of a model's proposals may become changes of pages. Harmless slips are mended; each of the
// others is refused with its reason, and costs none of the rest.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/settings/auto_improve.h"
#include "knowledge/reviews/answer.h"

namespace orvane::knowledge {

// A page that the model was shown, so that it can propose edits.
struct PatchTarget {
  std::string path;
  std::string title;
  std::string kind;
  std::string body;
  std::string body_sha256;
};

// What proposals must not repeat. Nobody has to care for letter case.
class KnownPages {
 public:
  void add(std::string_view path, std::string_view title);
  bool has_path(std::string_view path) const;
  bool has_title(std::string_view title) const;
  // A rule that says so, in whatever words: "Use pnpm" and "Always use pnpm".
  bool has_rule(std::string_view title) const;

 private:
  std::set<std::string> paths_, titles_;
  std::vector<std::string> rules_;
};

struct ProposalContext {
  KnownPages pages;                              // of the project
  KnownPages global;                             // that hold for all projects
  std::map<std::string, PatchTarget> patchable;  // by path
  // What people and agents are at has been written down after what the model has read.
  bool is_focus_newer = false;
};

// What people and agents are at. The one slot that a review may propose.
constexpr std::string_view focus = "_slots/current-focus.md";

struct CheckedProposals {
  std::vector<ReviewProposal> accepted;
  std::vector<RejectedCandidate> rejected;
  std::vector<std::string> warnings;
};

CheckedProposals check_proposals(ReviewAnswer answer, const AutoImproveSettings& settings,
                                 ProposalContext context);

// Those that agents are told to obey.
bool is_rule(const ReviewProposal& proposal);

}  // namespace orvane::knowledge
