/*
 * Gathers the findings about a project's wiki from several checks, cuts them to a bounded list and
 * publishes them as a page. The database is read once up front into a Material, and the later
 * steps work on that snapshot of pages. Rules come first, then the comparison by vectors, the
 * files and the language model, the last two of which may add nothing. Trimming has to come after
 * all checks and before publishing, so that the page and the caller get the same bounded list.
 */
#include "knowledge/upkeep/lint.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <unordered_set>

#include "base/error.h"
#include "base/log.h"
#include "knowledge/upkeep/contradictions.h"
#include "knowledge/upkeep/lint_report.h"
#include "knowledge/upkeep/lint_rules.h"
#include "llm/error.h"
#include "store/projects/projects.h"
#include "wiki/page_files.h"

namespace orvane::knowledge {
namespace {

// lint_report.cpp logs to the same target, so one filter catches both.
constexpr log::Target log_lint{"orvane_consolidate::lint"};

struct Material {
  projects::Project project;
  std::vector<pages::Signals> pages;  // live ones that everybody sees who reads the report
  std::vector<SourceDrift> drift;     // about them
  std::vector<LintFinding> findings;
};

Material gather(db::Connection& db, const Config& config, const LintRequest& request) {
  // Needed twice: to leave personal pages out of the list, and to drop findings about them from
  // check_references, which reads the database itself.
  const auto personal = pages::personal_paths(db, request.project);
  Material material{projects::require(db, request.project),
                    reportable_pages(db, request.project, personal),
                    {},
                    {}};
  // An empty list from the client differs from none: it says that nothing has drifted, and
  // replaces what the last report held.
  material.drift = request.drift ? *request.drift : lint_report::last_drift(material.pages);
  // Drops drift about pages that are gone or personal. It has to happen before check_references
  // uses the list and before the list is stored in the report.
  std::erase_if(material.drift, [&](const SourceDrift& one) {
    return std::ranges::find(material.pages, one.page_path, &pages::Signals::path) ==
           material.pages.end();
  });
  material.findings = check_pages(material.pages, config.decay);
  // The first page of a finding decides whether it is personal, so check_references has to name at
  // least one page in each.
  for (LintFinding& finding : check_references(db, request.project, material.drift))
    if (!personal.contains(finding.pages.front())) material.findings.push_back(std::move(finding));
  return material;
}

// Pages that are not what their files say, or whose files are gone.
std::vector<LintFinding> check_files(const wiki::Files& files, const Scope& project,
                                     const std::vector<pages::Signals>& pages) {
  std::vector<LintFinding> findings;
  const auto faults = files.faults(wiki::page_file(project.workspace, project.project));
  if (faults.empty()) return findings;
  // Goes through the pages and not the faults, so a fault in the file of a page that was filtered
  // out is not told.
  for (const pages::Signals& page : pages)
    if (const auto fault = faults.find(wiki::file_of({project, page.path})); fault != faults.end())
      findings.push_back({.kind = "other", .message = fault->second, .pages = {page.path}});
  return findings;
}

template <class Items>
void append(std::vector<LintFinding>& findings, const Items& more) {
  findings.insert(findings.end(), more.begin(), more.end());
}

// Thousands of a kind help nobody, and would fill the page that agents are told to read.
void keep_some_of_each_kind(std::vector<LintFinding>& findings) {
  constexpr std::size_t most = 50;
  std::map<std::string, std::size_t> counts;
  std::vector<LintFinding> kept;
  for (LintFinding& finding : findings) {
    // One finding can name very many pages too, so its own list is cut as well.
    if (finding.pages.size() > most) finding.pages.resize(most);
    // Counting goes on past the limit, which gives the number left out: of 53 `stale` findings 50
    // are kept, and a line tells of 3 more.
    if (++counts[finding.kind] <= most) kept.push_back(std::move(finding));
  }
  // These lines are added after the counting, so they do not use up the share of `other`. The map
  // is sorted, which keeps their order the same from run to run.
  for (const auto& [kind, count] : counts)
    if (count > most)
      kept.push_back({.kind = "other",
                      .severity = "info",
                      .message = fmt::format("{} more findings of the kind `{}` are not listed",
                                             count - most, kind)});
  findings = std::move(kept);
}

}  // namespace

LintReport lint(Wiki& wiki, const Config& config, const LintRequest& request) {
  Store& store = wiki.store();
  Material material = store.read([&](db::Connection& db) { return gather(db, config, request); });
  LintReport report{std::move(material.findings)};
  if (request.space)
    append(report.findings,
           find_similar_pages(store, request.project, material.pages, *request.space,
                              {config.contradiction_band_min, config.contradiction_band_max}));

  append(report.findings, check_files(wiki.files(), request.project, material.pages));

  // Stays empty when no model is asked or when it fails, which is what the fallback below looks
  // at.
  std::optional<ModelPass> pass;
  std::optional<LintFinding> failure;
  if (request.model) {
    // Only an LlmError is turned into a finding. Any other exception leaves lint() before anything
    // is published.
    try {
      pass = find_contradictions(store, material.project, material.pages, *request.model,
                                 request.is_awaited, request.stop);
    } catch (const LlmError& error) {
      log_lint.warn("lint LLM contradiction pass failed", {{"error", describe(error)}});
      failure = {.kind = "other",
                 .severity = "info",
                 .message = fmt::format(
                     "The language model could not look for contradictions: {}. All other "
                     "checks were made; run the lint again later for this one.",
                     describe(error))};
    }
  }
  // After a failure the earlier findings are told again even if nobody asked for that; otherwise
  // the new report would replace the old one and lose them.
  if (!pass && (request.repeats_last_pass || failure))
    pass = lint_report::last_pass(material.pages);
  // Copies, so the pass handed to publish() still holds its findings before the cut by kind.
  if (pass) append(report.findings, pass->findings);
  keep_some_of_each_kind(report.findings);
  if (!request.is_preview)
    lint_report::publish(wiki, request.project, material.pages, report.findings,
                         {std::move(pass), std::move(material.drift)});
  // It is about this run, and of no use to those who read the page later.
  if (failure) report.findings.push_back(*std::move(failure));
  return report;
}

}  // namespace orvane::knowledge
