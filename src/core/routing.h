// What agents are told about using this memory, in the files that they read at their start: a block
// for CLAUDE.md or AGENTS.md, and skills that they load when a task needs them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::routing {

// Each stands alone on its line; between them, the file is ours.
constexpr std::string_view block_start = "<!-- orvane:start -->";
constexpr std::string_view block_end = "<!-- orvane:end -->";
// In every skill file that we may replace.
constexpr std::string_view skill_marker = "<!-- orvane-managed: routing-skill -->";

// With its markers. The compact one relies on the skills being installed.
std::string block(bool compact);

struct Skill {
  std::string_view name;
  std::string_view description;
  std::string_view content;  // of its file
};
const std::vector<Skill>& skills();

}  // namespace orvane::routing
