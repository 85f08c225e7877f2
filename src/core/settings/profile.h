// [profile]: the user's usual choices, learned from all their projects.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

enum class ProfileEnabled { automatic, on, off };
const record::Names& names_of(ProfileEnabled);

enum class ProfileShare { automatic, global, workspace, user, off };
const record::Names& names_of(ProfileShare);

enum class HarvestPrompts { all, interactive };
const record::Names& names_of(HarvestPrompts);

struct ProfileSettings {
  ProfileEnabled enabled = ProfileEnabled::automatic;
  ProfileShare share = ProfileShare::automatic;
  std::uint32_t min_projects = 2;
  std::uint32_t min_sessions = 2;
  std::vector<std::string> do_not_record;
  bool inject_on_session_start = true;
  std::uint64_t digest_max_bytes = 3000;
  std::uint64_t baseline_max_bytes = 6000;
  std::uint64_t apply_max_lines = 40;
  std::uint32_t max_output_tokens = 2000;
  bool llm = true;
  HarvestPrompts harvest_prompts = HarvestPrompts::all;

  // What of the profile there is: `global`, `workspace`, `user`, or `off`. Until somebody says
  // otherwise, people who share a server do not share what is known of them.
  ProfileShare shared_by(bool operators_are_distinguished) const;

  static const record::Table& table();
};

}  // namespace orvane
