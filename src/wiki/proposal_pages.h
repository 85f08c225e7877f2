// What the wiki has to do with proposals: a file that shows each of them to people as long as it
// waits, and the page that it becomes when somebody agrees.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/learning/proposals.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

struct Proposed : proposals::StagedRun {
  std::vector<std::string> files;  // that show the proposals, in their order
};
// Stores the run without the secrets that it may hold, and shows what it proposes.
Proposed propose(Wiki& wiki, proposals::NewRun run);

// The text of such a file.
std::string proposal_text(const Proposal& proposal);

struct Approval {
  enum class Outcome {
    approved,
    conflict,         // the page is no longer what it was, or may not change: that is decided now
    decided_already,  // by somebody else
  };
  Outcome outcome;
  std::optional<Uuid> version{};
};
// Makes the page what is proposed. An update keeps what else its frontmatter says.
//
// Throws what the wiki throws. A proposal that a webhook has refused is decided; after all other
// failures it waits as before.
Approval approve(Wiki& wiki, const Proposal& proposal, const Caller& approver);

// Returns false when somebody else has decided meanwhile.
bool reject(Wiki& wiki, const Proposal& proposal, const std::optional<std::string>& reason,
            const Caller& decider);

}  // namespace orvane::wiki
