/*
 * Turns skipped proposals into a header with their count and one indented `path: reason` line for
 * each, both parts filtered by `terminal_safe_line`.
 */
#include "cli/commands/proposal_lines.h"

namespace orvane::cli {

std::string skipped_lines(const std::vector<SkippedProposal>& skipped) {
  if (skipped.empty()) return "";
  std::string lines = fmt::format("Skipped {} proposal(s):\n", skipped.size());
  for (const auto& [path, reason] : skipped)
    lines += fmt::format("  - {}: {}\n", terminal_safe_line(path), terminal_safe_line(reason));
  return lines;
}

}  // namespace orvane::cli
