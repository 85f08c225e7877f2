// What an agent gets back when its context was compacted. The summary that takes the place of the
// conversation may have lost what the user asked for, so these give the user's own words.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/sqlite.h"
#include "store/people/reader.h"

namespace orvane::hooks {

// Whose session is asked for, by the agent's own id, and how many characters the answer may have.
struct RecapRequest {
  std::string session;
  std::size_t budget;
  bool keeps_answers = false;  // the server stores what agents say
};

// All that came between the last compaction and the one before it: the prompts, the agent's last
// answer, and the handoffs that wait in the project.
std::string recap(db::Connection& db, const RecapRequest& request, const Reader& reader);

// The first and the latest prompts of the session, whatever was compacted. Only this text begins with
// the words of `anchor_title`: hooks look for them, and pass nothing else on.
std::string compaction_anchor(db::Connection& db, const RecapRequest& request,
                              const Reader& reader);
constexpr std::string_view anchor_title = "> 🧭 orvane: post-compaction anchor for this session";

}  // namespace orvane::hooks
