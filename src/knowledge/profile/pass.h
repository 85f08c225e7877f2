// Keeps profiles up to date: looks through the projects for what their people prefer, and writes
// what holds in several of them into the pages of a profile.
//
// The model is asked outside the store, for minutes. So what people edit, forget or forbid
// meanwhile is looked at again before anything is written, and a page is only written over as it
// was read then.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "core/settings.h"
#include "knowledge/profile/plan.h"
#include "knowledge/profile/sentence_classifier.h"
#include "llm/chains.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct ProfileReport {
  std::optional<ProfileShare> share;  // nothing while profiles are off
  std::uint64_t projects_harvested = 0;
  std::uint64_t candidates_added = 0;
  std::uint64_t scopes = 0;  // profiles
  std::uint64_t entries_written = 0;
  std::uint64_t entries_unchanged = 0;
  std::vector<std::string> skipped_manual;  // people have made them their own
  std::uint64_t llm_calls = 0;
  std::uint64_t llm_fallbacks = 0;
  std::vector<std::string> errors;  // the rest went on

  static const record::Table& table();
};

// One profile, and what speaks for its entries.
struct Profile {
  std::string label;  // for messages
  scope::FullName name;
  Viewer owner{};  // with whose rights it is written
  std::vector<const profile_evidence::Known*> evidence{};
};

class ProfilePass {
 public:
  // All of them have to outlive it.
  ProfilePass(Wiki& wiki, const Sanitizer& sanitizer, const Config& config, llm::Chains* models)
      : store_(wiki.store()),
        wiki_(wiki),
        sanitizer_(sanitizer),
        config_(config),
        models_(models) {}

  struct Way {
    bool from_start = false;  // reads everything once more
    bool is_awaited = false;  // by somebody
  };
  // One at a time: others wait. An entry that nobody says any more stays, but for one with words
  // that were taken back. Throws what the store throws, and llm::Stopped.
  ProfileReport run(Way way, const std::stop_token& stop = {});

  // What somebody has said to agents while nobody else was here is not for those who came later:
  // entries with such words go from profiles that are shared.
  void withdraw_words();

  // What the next pass would do with this profile.
  ProfilePlan preview(db::Connection& db, const scope::FullName& profile,
                      const ProfileState& state) const;

 private:
  // Whoever deletes the file of an entry means the entry. Elsewhere in the wiki that takes a
  // setting: what stands there can't be found again.
  void forget_deleted(const Profile& profile);
  void write(const Profile& profile, ProfileShare share, ProfileModel& model,
             ProfileReport& report);
  // Sessions were purged, projects opted out, topics are forbidden now: entries that still quote
  // them go.
  void withdraw_taken_back();

  struct Entry {
    WikiFile file;
    Uuid version;
  };
  void withdraw(const std::vector<Entry>& entries, std::string_view reason);

  Store& store_;
  Wiki& wiki_;
  const Sanitizer& sanitizer_;
  const Config& config_;
  llm::Chains* const models_;
  std::mutex running_;
};

}  // namespace orvane::knowledge
