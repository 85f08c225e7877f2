/*
 * Gathers four kinds of findings about a project's pages and puts them into one report, which can
 * also be written as Markdown. Helpers turn what the database holds into findings, in the order of
 * cold pages, stale slots, shared titles and dangling links. What each helper returns passes
 * through the same step, which removes personal pages and then cuts the list, so sorting has to
 * come before it. The tables at the end map the report and its parts to records with named fields.
 */
#include "knowledge/upkeep/curator.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "core/page_path.h"
#include "knowledge/upkeep/lint_rules.h"
#include "knowledge/upkeep/retention_score.h"
#include "store/pages/links.h"

namespace orvane::knowledge {
namespace {

using Findings = std::vector<CuratorFinding>;

// Leaves the decision to cold_page and passes over compacted pages. The detail quotes the
// threshold from `params` while cold_page decides by `decay`, so the two have to agree for the
// numbers to explain the finding.
Findings cold_pages_among(const std::vector<pages::Signals>& pages, const Readers& readers,
                          const CuratorParams& params, const DecaySettings& decay, Micros now) {
  Findings findings;
  for (pages::Signals page : pages) {
    const auto cold = page.compacted_at ? std::nullopt : cold_page(page, readers, decay, now);
    if (!cold) continue;
    findings.push_back({"cold_episodic",
                        "info",
                        fmt::format("Episodic page {} is cold (score {:.3f}, age {:.0f} days)",
                                    cold->page.path, cold->score, cold->age_days),
                        {cold->page.path},
                        json::Value{{"score", cold->score},
                                    {"threshold", params.decay_params.cold_threshold},
                                    {"age_days", cold->age_days},
                                    {"access_count", cold->page.access_count}}});
  }
  return findings;
}

// The current focus has a shorter limit than the other slots: after 8 days without a change it is
// reported at the default of 7, whereas another slot has until 30.
Findings stale_slots(const std::vector<pages::Signals>& pages, const CuratorParams& params,
                     Micros now) {
  Findings findings;
  for (const pages::Signals& page : pages) {
    if (!page.path.starts_with(page_path::slots)) continue;
    const double age = days_between(page.updated_at, now);
    const double threshold = page_path::is_slot(page.path, "current-focus.md")
                                 ? params.current_focus_stale_days
                                 : params.other_slot_stale_days;
    // An age equal to the threshold still passes. The message rounds the age to whole days, while
    // the detail keeps it as it was compared.
    if (age <= threshold) continue;
    findings.push_back({"stale_slot",
                        "warning",
                        fmt::format("Slot {} has not changed for {:.0f} days (threshold {:.0f})",
                                    page.path, age, threshold),
                        {page.path},
                        json::Value{{"age_days", age}, {"threshold_days", threshold}}});
  }
  return findings;
}

// Gives one finding per title, with the paths of the pages that share it, so three pages with one
// title make one finding and not three pairs.
Findings shared_titles(const std::vector<pages::Signals>& pages) {
  Findings findings;
  for (const auto& [title, paths] : pages_by_title(pages))
    if (paths.size() > 1)
      findings.push_back(
          {"duplicate_title", "info",
           fmt::format("{} pages share the normalized title '{}'", paths.size(), title), paths,
           json::Value{{"normalized_title", title}}});
  return findings;
}

Findings dangling_links(db::Connection& db, const projects::Project& project) {
  Findings findings;
  for (const links::DanglingLink& link : links::dangling_across_projects(db, project.scope)) {
    // A link that names no workspace points into the project's own, so the target is spelled out
    // in full either way.
    const std::string target =
        fmt::format("{}/{}/{}", link.to_workspace.value_or(project.workspace_name), link.to_project,
                    link.to_path);
    findings.push_back(
        {"dangling_cross_project_link",
         "warning",
         fmt::format("{} links to missing cross-project target {}", link.from_path, target),
         {link.from_path},
         json::Value{{"target", target}, {"project_exists", link.project_exists}}});
  }
  return findings;
}

}  // namespace

CuratorReport curate(db::Connection& db, const projects::Project& project, double breadth_weight,
                     Micros now) {
  // The params keep their defaults; the limits used below are read from the report itself, so it
  // shows what it was measured by.
  CuratorReport report{
      .workspace = project.workspace_name, .project = project.name, .generated_at = rfc3339(now)};
  const CuratorParams& params = report.params;
  // The report may become a page that everybody reads.
  const auto personal = pages::personal_paths(db, project.scope);
  const auto pages = reportable_pages(db, project.scope, personal, now);

  // Personal pages go before the cut, so they take no places from others: with 30 findings of
  // which 10 are personal, 20 remain and none is cut at 25. The test looks at the first page
  // alone, so a finding must name at least one, as the four helpers see to.
  const auto add = [&](Findings findings) {
    std::erase_if(findings, [&](const CuratorFinding& finding) {
      return personal.contains(finding.pages.front());
    });
    if (findings.size() > params.max_findings_per_kind)
      findings.resize(params.max_findings_per_kind);
    std::ranges::move(findings, std::back_inserter(report.findings));
  };
  // A fixed order decides which findings survive the cut. Messages are compared as text: cold
  // pages end up in path order, and a title shared by 10 pages comes before one shared by 2.
  const auto by_message = [](Findings findings) {
    std::ranges::stable_sort(findings, {}, &CuratorFinding::message);
    return findings;
  };
  // Beyond the weight, decay stays at its own defaults, so configured values have no say in which
  // pages count as cold.
  const DecaySettings decay{.breadth_weight = breadth_weight};
  const Readers readers = counted_readers(db, project.scope, decay);
  add(by_message(cold_pages_among(pages, readers, params, decay, now)));
  Findings slots = stale_slots(pages, params, now);
  // Sorted by path, so the cut doesn't depend on the order of the listing.
  std::ranges::stable_sort(slots, {}, &CuratorFinding::pages);
  add(std::move(slots));
  add(by_message(shared_titles(pages)));
  add(dangling_links(db, project));

  // Counts what is left after the cuts, so up to 100 with the default of 25 for each of four
  // kinds.
  report.summary = report.findings.empty()
                       ? "No conservative curator findings."
                       : fmt::format("{} conservative curator finding(s).", report.findings.size());
  return report;
}

std::string markdown_of(const CuratorReport& report) {
  std::string text = fmt::format(
      "# Curator Report\n\n"
      "> Report-only: approving this pending write stores this report page only. It does not edit, "
      "delete, merge, rewrite links, or update slots.\n\n"
      "- Workspace: `{}`\n- Project: `{}`\n- Generated: `{}`\n- Summary: {}\n\n",
      report.workspace, report.project, report.generated_at, report.summary);
  if (report.findings.empty()) return text + "No conservative curator findings.\n";
  text += "## Findings\n\n";
  for (const CuratorFinding& finding : report.findings) {
    text += fmt::format("- **{}** ({}) — {}\n", finding.kind, finding.severity, finding.message);
    // The separator closes one code span and opens the next, so a.md and b.md each stand in their
    // own.
    if (!finding.pages.empty())
      text += fmt::format("  - Pages: `{}`\n", fmt::join(finding.pages, "`, `"));
  }
  return text;
}

// --- Records -------------------------------------------------------------------------------------

const record::Table& CuratorFinding::table() {
  using F = CuratorFinding;
  // A static local: built at the first call and shared by later ones, like the tables below.
  static const auto table =
      record::Table::of<F>("CuratorFinding", {
                                                 record::required<&F::kind>("kind"),
                                                 record::required<&F::severity>("severity"),
                                                 record::required<&F::message>("message"),
                                                 record::required<&F::pages>("pages"),
                                                 record::optional<&F::detail>("detail").left_out(),
                                             });
  return table;
}

const record::Table& TierLambdas::table() {
  using T = TierLambdas;
  static const auto table =
      record::Table::of<T>("TierLambdas", {
                                              record::optional<&T::working>("working"),
                                              record::optional<&T::episodic>("episodic"),
                                              record::optional<&T::semantic>("semantic"),
                                              record::optional<&T::procedural>("procedural"),
                                          });
  return table;
}

const record::Table& DecayParams::table() {
  using D = DecayParams;
  // tier_lambda must be there even if none of its tiers has a value.
  static const auto table = record::Table::of<D>(
      "DecayParams", {
                         record::required<&D::lambda>("lambda"),
                         record::required<&D::sigma>("sigma"),
                         record::required<&D::mu>("mu"),
                         record::required<&D::salience_default>("salience_default"),
                         record::required<&D::cold_threshold>("cold_threshold"),
                         record::required<&D::hard_delete_after_days>("hard_delete_after_days"),
                         record::required<&D::tier_lambda>("tier_lambda"),
                     });
  return table;
}

const record::Table& CuratorParams::table() {
  using P = CuratorParams;
  static const auto table = record::Table::of<P>(
      "CuratorParams",
      {
          record::required<&P::max_findings_per_kind>("max_findings_per_kind"),
          record::required<&P::current_focus_stale_days>("current_focus_stale_days"),
          record::required<&P::other_slot_stale_days>("other_slot_stale_days"),
          record::required<&P::decay_params>("decay_params"),
      });
  return table;
}

const record::Table& CuratorReport::table() {
  using R = CuratorReport;
  // params is required, so a report carries the limits along with the findings they led to.
  static const auto table =
      record::Table::of<R>("CuratorReport", {
                                                record::required<&R::workspace>("workspace"),
                                                record::required<&R::project>("project"),
                                                record::required<&R::generated_at>("generated_at"),
                                                record::required<&R::dry_run>("dry_run"),
                                                record::required<&R::summary>("summary"),
                                                record::required<&R::params>("params"),
                                                record::required<&R::findings>("findings"),
                                            });
  return table;
}

}  // namespace orvane::knowledge
