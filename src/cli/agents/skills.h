// Skills that agents load when a task needs them. core/routing.h has their texts; this knows the
// folders in which each agent looks for skills, and puts them there.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "base/settings_file.h"

namespace orvane::cli::agents {

enum class SkillScope { project, global };
const record::Names& names_of(SkillScope);

// Agents that share a folder share a value; `both` are the first two.
enum class SkillAgent {
  claude_code,
  agents,
  devin,
  grok,
  copilot_cli,
  hermes,
  antigravity,
  workbuddy,
  both
};
const record::Names& names_of(SkillAgent);

struct SkillChoice {
  SkillScope scope{};
  SkillAgent agent{};
  std::optional<std::filesystem::path> folder{};  // in the place of those that the agent reads
  bool replaces_others = false;  // files of the same name that somebody else has written
};

// A file that is ours as a whole.
struct SkillFile {
  std::filesystem::path path;
  std::string_view content;
  SettingsEdit edit;  // throws ConfigError for a file of somebody else's
};

struct SkillFolder {
  std::filesystem::path path;
  std::vector<SkillFile> files;
};

struct SkillPlan {
  std::vector<SkillFolder> folders;
  std::optional<SkillFile> rule;  // see grok_rule.h

  // Throws where a file may not be replaced. To be called before anything is written.
  void check() const;
  // Prints a line for each file.
  void apply() const;
};

SkillPlan plan_skills(const SkillChoice& choice, const ProcessEnv& env);

}  // namespace orvane::cli::agents
