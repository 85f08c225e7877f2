#include "core/capture/agent_output.h"

#include <algorithm>

#include "core/capture/place_pattern.h"

namespace orvane::capture {
namespace {

struct Area {
  // Must stand in the place itself: the wildcards of "src/*" would meet every pattern.
  std::string_view evidence;
  PlacePattern pattern;
};

}  // namespace

bool may_hold_tool_output(std::string_view place) {
  static const Area areas[] = {
      {"claude", PlacePattern("/**/*claude*/projects/**/tool-results")},
      {"claude", PlacePattern("/**/*claude*/projects/**/*.jsonl")},  // whole sessions
      {"claude", PlacePattern("/**/claude*/**/tasks/*.output")},
      {"codex", PlacePattern("/**/*codex*/sessions/**/*.jsonl")},
      {"opencode", PlacePattern("/**/opencode/tool-output")},
      {"pi-bash-", PlacePattern("/**/pi-bash-*.log")},
  };
  std::size_t steps = 100'000;
  return std::ranges::any_of(areas, [&](const Area& area) {
    return place.find(area.evidence) != place.npos && area.pattern.meets(place, steps);
  });
}

}  // namespace orvane::capture
