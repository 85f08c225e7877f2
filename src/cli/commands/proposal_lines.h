// How commands show what a look at the wiki has found, and what could not be proposed.
#pragma once

#include <algorithm>
#include <fmt/format.h>
#include <string>
#include <vector>

#include "base/terminal.h"
#include "core/i18n.h"
#include "store/learning/proposal.h"

namespace orvane::cli {

// Nothing where none was skipped.
std::string skipped_lines(const std::vector<SkippedProposal>& skipped);

// How many there are, and the first ten.
template <class Finding>
std::string finding_lines(const std::vector<Finding>& findings, const Localizer& localizer) {
  constexpr std::size_t most = 10;
  const auto count = [&](std::string_view id, std::size_t number) {
    return localizer.text(id, {{"value0", fmt::to_string(number)}}) + "\n";
  };
  std::string lines = count("cli-auto-improve-report-findings", findings.size());
  for (std::size_t i = 0; i < std::min(most, findings.size()); ++i)
    lines += fmt::format("  - {} [{}]: {}\n", terminal_safe_line(findings[i].kind),
                         terminal_safe_line(findings[i].severity),
                         terminal_safe_text(findings[i].message));
  if (findings.size() > most)
    lines += count("cli-auto-improve-report-more", findings.size() - most);
  return lines;
}

}  // namespace orvane::cli
