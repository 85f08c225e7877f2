// What agents are told of the people they work for: the usual choices that all their projects show.
// Each is a page below profile/, and a line of this text.
#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/stack_tags.h"

namespace orvane {

// The folders below profile/, the general before the particular.
constexpr std::string_view profile_categories[] = {"stack", "architecture", "workflow", "testing",
                                                   "tools", "style",        "habits"};

// With "profile-harvest" here a page's frontmatter says that the server has written it by itself,
// and under the second key which text it had then.
constexpr std::string_view profile_writer_key = "generated_by";
constexpr std::string_view profile_writer = "profile-harvest";
constexpr std::string_view profile_digest_key = "generated_sha";
// What people have said stands below it.
constexpr std::string_view profile_words_heading = "## In your words";

struct ProfileEntry {
  std::string path;
  std::string summary;                              // one line
  std::set<std::string, std::less<>> applies_to{};  // stack tags; none for all projects
  bool is_enforced = false;                         // by some tool: nobody needs to be told

  bool is_said = false;  // a person's sentence, letter by letter: it may have its condition at the end

  static constexpr std::size_t most_told = 240;  // bytes of any other summary
  std::string told() const;

  // Nothing for a page without a word to tell, and for the list of what must not be recorded.
  static std::optional<ProfileEntry> of(std::string_view path, std::string_view title,
                                        std::string_view body, const json::Value& frontmatter);
};

// Those that say something new in a project with this stack, in the order in which they are told.
// An unknown stack takes them all.
std::vector<ProfileEntry> fitting_entries(std::vector<ProfileEntry> entries,
                                          const StackTags& stack);

// "- [rust] Use nextest (`profile/testing/nextest.md`)", where nothing can pass for one of our
// markers.
std::string profile_line(const ProfileEntry& entry);

struct ProfileDigest {
  std::size_t budget;        // in bytes, for all of it
  bool is_of_team = false;   // several people share the profile
  bool is_baseline = false;  // the project has nothing of its own yet

  // For a project with this stack; an unknown one takes every entry. Empty when nothing fits.
  std::string text(std::vector<ProfileEntry> entries, const StackTags& stack) const;
};

}  // namespace orvane
