// A page that the server writes into a profile: one choice of somebody, and the words that show it.
//
// People may change it in any way. Then it is theirs, and is never written over: `is_untouched`
// says whether it is still as it was written.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/time.h"
#include "core/sanitize.h"
#include "store/learning/profile.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct ProfileWords {
  std::string project;  // "default/api"
  std::string source;   // "session:<id>", "page:_rules/cache.md"
  std::string date;     // 2025-03-01
  std::string quote;

  static const record::Table& table();
};

// What an entry says.
struct ProfileRuling {
  std::string statement;  // one line
  std::string reasoning{};
  std::vector<std::string> applies_to{};  // languages; none for all

  // That of a page, whoever wrote it. Nothing for one without a statement.
  static std::optional<ProfileRuling> of(const ProfilePage& page);
};

struct NewProfileEntry {
  std::string path;
  std::string category;
  std::string topic;  // topic_key
  ProfileRuling ruling;
  std::vector<ProfileWords> words{};
  std::uint64_t projects = 0;
  std::string first_seen;  // dates
  std::string last_seen;
  double confidence = 0;
  bool is_general = false;

  // Without secrets: a text that changes on its way into the wiki would not count as untouched.
  PageWrite page(const Scope& profile, const Sanitizer& sanitizer) const;
  // Whether the page tells of the same words already.
  bool is_told_by(const ProfilePage& page) const;
};

bool is_untouched(const ProfilePage& page);

}  // namespace orvane::knowledge
