// What should stand in a profile: from what its people showed in their projects, the entries to
// write, and why others are not written. Reads and writes nothing.
#pragma once

#include <optional>
#include <cstdint>
#include <string>
#include <vector>

#include "base/record.h"
#include "core/settings/profile.h"
#include "knowledge/profile/entry.h"
#include "store/learning/profile_evidence.h"
#include "store/pages/profile_ledger.h"

namespace orvane::knowledge {

// What a profile holds now.
struct ProfileState {
  std::vector<ProfilePage> pages;
  std::vector<profile_ledger::Written> written;

  static ProfileState read(db::Connection& db, const Scope& profile);
  const ProfilePage* find(std::string_view path) const;
};

// Too few have shown it, or too rarely.
struct WaitingPreference {
  std::string statement;
  std::uint64_t projects = 0;  // in which it was seen
  std::uint64_t needs = 0;     // more of them
  std::uint64_t sessions_needed = 0;
  std::uint64_t contributors_needed = 0;
  std::optional<std::string> doubt{};  // whether somebody has typed it: see profile_evidence::Evidence

  bool is_met() const { return needs + sessions_needed + contributors_needed == 0; }
  static const record::Table& table();
};

struct ProfilePlan {
  std::vector<NewProfileEntry> entries;
  std::vector<std::string> hand_edited;  // paths; people have made them their own
  std::vector<std::string>
      outdated;  // paths; later words refuse what they choose, or the other way round
  std::vector<std::string> forgotten;    // paths; nobody has said it again since they were removed
  std::vector<std::string> blocked;      // statements that must not be recorded
  std::vector<WaitingPreference> waiting;
  std::uint64_t unchanged = 0;
};

// `evidence` comes newest first. In a profile that several people share, an entry needs the word of
// two of them, and shows nothing that only one has said in a session.
ProfilePlan plan_profile(const std::vector<const profile_evidence::Known*>& evidence,
                         const ProfileState& state, const ProfileSettings& settings,
                         bool is_of_several);

}  // namespace orvane::knowledge
