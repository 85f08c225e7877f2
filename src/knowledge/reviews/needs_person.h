// What agents obey is decided by people. Text that a tool gave, such as a web page that an agent
// read, may ask for a rule, and the model that reviews the session may well believe it: so policy
// accepts a rule only where a person has said it. Nor does it accept what people have refused.
#pragma once

#include <string_view>
#include <vector>

#include "knowledge/reviews/proposal_checks.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {

// Marks the proposals that only a person may accept, and says why: what was turned down
// before, rules that nobody said or that say less than before, slots that pass on what a tool said,
// and changes of slots that people keep by hand. `told` are the sessions that the model read.
// `is_by_tools_alone`: nobody said anything in them.
void mark_for_people(db::Connection& db, const Scope& scope,
                     const std::vector<sessions::Session>& told, bool is_by_tools_alone,
                     CheckedProposals& proposals);

}  // namespace orvane::knowledge
