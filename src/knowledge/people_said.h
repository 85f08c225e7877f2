// Whether what is to be learned of sessions is a person's own word, or only a tool's or an agent's.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {

struct ClaimedWords {
  bool is_slot = false;
  std::string_view statement{};  // of a rule, in a line: its title
  std::vector<std::string_view>
      quotes{};  // that are said to be a person's; else any of their sentences may do
  std::vector<std::string_view> texts{};   // what would be written
  std::string_view known{};                // what stands there now
};

// A rule has to be what a person said, in whole sentences that are about the same, and what they
// have not taken back since; nor may it give orders about things of which nobody spoke. In a slot
// an agent may tell what it is at, but not pass on what a tool gave it. `told` are the sessions
// that the words come from.
bool is_from_people(db::Connection& db, const std::vector<sessions::Session>& told,
                    const ClaimedWords& claimed);

struct Heard {
  bool holds = false;  // as above
  // The whole sentences that were quoted, as they were typed. None if anything of the rule is somebody else's.
  std::vector<std::string> said{};
};
Heard heard(db::Connection& db, const std::vector<sessions::Session>& told, const ClaimedWords& claimed);

}  // namespace orvane::knowledge
