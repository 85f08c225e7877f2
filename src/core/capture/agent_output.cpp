/*
 * Recognises places where coding agents store sessions or the output of tools.
 * may_hold_tool_output goes through a fixed list of areas, and a place has to pass two tests for
 * one of them: it contains a literal piece of text, and it meets the area's pattern.
 */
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
  // Static, so that the patterns are built once, at the first call.
  static const Area areas[] = {
      {"claude", PlacePattern("/**/*claude*/projects/**/tool-results")},
      {"claude", PlacePattern("/**/*claude*/projects/**/*.jsonl")},  // whole sessions
      {"claude", PlacePattern("/**/claude*/**/tasks/*.output")},
      {"codex", PlacePattern("/**/*codex*/sessions/**/*.jsonl")},
      {"opencode", PlacePattern("/**/opencode/tool-output")},
      {"pi-bash-", PlacePattern("/**/pi-bash-*.log")},
      // Sessions of others, with all that their tools have put out.
      {"/.cline/", PlacePattern("/**/.cline/data/sessions")},
      {"/.codebuddy/", PlacePattern("/**/.codebuddy/projects")},
      {"/.copilot/", PlacePattern("/**/.copilot/session-state")},
      {"/.factory/", PlacePattern("/**/.factory/sessions")},
      {"/.gemini/", PlacePattern("/**/.gemini/tmp")},
      {"/.grok/", PlacePattern("/**/.grok/sessions")},
      {"/.hermes/", PlacePattern("/**/.hermes/state.db*")},
      {"/.kimi-code/", PlacePattern("/**/.kimi-code/sessions")},
      {"/.omp/", PlacePattern("/**/.omp/agent/sessions")},
      {"/.pi/", PlacePattern("/**/.pi/agent/sessions")},
      {"/.qwen/", PlacePattern("/**/.qwen/projects")},
  };
  // Declared outside the lambda, so that the areas draw on one budget of steps instead of getting
  // a new one each.
  std::size_t steps = 100'000;
  return std::ranges::any_of(areas, [&](const Area& area) {
    // The plain search comes first: it is cheap, and spares most places the matching of patterns.
    return place.find(area.evidence) != place.npos && area.pattern.meets(place, steps);
  });
}

}  // namespace orvane::capture
