// What agents are told about using this memory, in the files that they read at their start: a block
// for CLAUDE.md or AGENTS.md, and skills that they load when a task needs them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/marked_block.h"

namespace orvane::routing {

// Each stands alone on its line; between them, the file is ours.
constexpr std::string_view block_start = "<!-- orvane:start -->";
constexpr std::string_view block_end = "<!-- orvane:end -->";
constexpr BlockMarkers block_markers{block_start, block_end};
// In every skill file that we may replace.
constexpr std::string_view skill_marker = "<!-- orvane-managed: routing-skill -->";

// What stands between them. The compact one relies on the skills being installed. Both say which
// skill is for what: some agents show their model nothing of a skill but its name.
std::string_view block_content(bool compact);

struct Skill {
  std::string_view name;
  std::string_view description;
  std::string_view content;  // of its file

  std::string path() const;  // of that file, in a folder for skills
};
const std::vector<Skill>& skills();

}  // namespace orvane::routing
