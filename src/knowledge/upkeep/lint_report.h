// The page in which a project's agents and people find what the last check of the wiki has found.
// It keeps what a language model found and what a client saw in its checkout, too, for checks that
// have neither.
#pragma once

#include <optional>
#include <vector>

#include "knowledge/upkeep/lint_finding.h"
#include "store/pages/listing.h"
#include "store/pages/source_files.h"
#include "wiki/wiki.h"

namespace orvane::knowledge::lint_report {

struct Kept {
  std::optional<ModelPass> pass;
  std::vector<SourceDrift> drift;
};

// Writes the page, or removes it when there is nothing to tell. One that says the same already
// stays as it is. `pages` are those of the project.
void publish(Wiki& wiki, const Scope& project, const std::vector<pages::Signals>& pages,
             const std::vector<LintFinding>& findings, const Kept& kept);

// What the page keeps of the model's findings, as far as it still holds: about pages that are
// there, and have not changed since.
std::optional<ModelPass> last_pass(const std::vector<pages::Signals>& pages);
std::vector<SourceDrift> last_drift(const std::vector<pages::Signals>& pages);

}  // namespace orvane::knowledge::lint_report
