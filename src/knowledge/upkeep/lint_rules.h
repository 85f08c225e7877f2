// What can be wrong with the pages of a project, as far as the database tells.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/settings/retention.h"
#include "knowledge/upkeep/lint_finding.h"
#include "store/pages/listing.h"
#include "store/pages/source_files.h"

namespace orvane::knowledge {

// What a report that everybody reads may name: live pages, and none of those in `personal`
// (pages::personal_paths).
std::vector<pages::Signals> reportable_pages(db::Connection& db, const Scope& scope,
                                             const std::unordered_set<std::string>& personal,
                                             Micros now = now_micros());

// By what each page is, and how it fares. `pages` have not expired.
std::vector<LintFinding> check_pages(const std::vector<pages::Signals>& pages,
                                     const DecaySettings& decay, Micros now = now_micros());

// Their paths by what people take for the same title (core/title_key.h). Pages that were merged
// into another one are left out: they keep their titles, and only say where they went.
std::map<std::string, std::vector<std::string>> pages_by_title(
    const std::vector<pages::Signals>& pages);

// By what else is stored of them. `drift` is what a client saw in its checkout; it counts for pages
// that still describe these files.
std::vector<LintFinding> check_references(db::Connection& db, const Scope& scope,
                                          const std::vector<SourceDrift>& drift);

}  // namespace orvane::knowledge
