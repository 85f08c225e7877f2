/*
 * Turns what is stored about a project's pages into findings, each with a kind, a severity, a
 * message and the paths concerned. check_pages works on a list of pages alone and expects the one
 * that reportable_pages has cleared of expired and personal pages. check_references asks the
 * database itself and does not see that list. The checks share nothing but the vector they append
 * to, so the order of the calls is the order of the findings.
 */
#include "knowledge/upkeep/lint_rules.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <map>
#include <numbers>
#include <set>
#include <tuple>

#include "base/text.h"
#include "core/page_path.h"
#include "core/title_key.h"
#include "knowledge/upkeep/retention_score.h"
#include "store/pages/evidence.h"
#include "store/pages/feedback.h"
#include "store/pages/links.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view warning = "warning", info = "info";

LintFinding finding(std::string_view kind, std::string_view severity, std::string message,
                    std::vector<std::string> pages) {
  return {std::string(kind), std::string(severity), std::move(message), std::move(pages)};
}

// An episodic page that nobody has read for so many days is one that nobody misses.
double days_until_stale(const DecaySettings& decay) {
  // The age at which fading alone has brought a page down to exp(-0.6), about 55 percent of where
  // it began. A half-life of 30 days fades by 0.0231 a day, which gives about 26 days. A half-life
  // of zero makes the rate infinite and a lambda of zero would divide by zero; both get 30 days
  // instead.
  const double fading = fading_per_day(decay);
  return std::isfinite(fading) && fading > 0 ? 0.6 / fading : 30;
}

// The rules do not exclude one another: an old, unread episodic page under _rules/ gets two
// findings. Being pinned, compacted or read even once is enough to escape the first.
void check_page(const pages::Signals& page, double stale_after, Micros now,
                std::vector<LintFinding>& findings) {
  const double age = days_between(page.updated_at, now);
  // Sessions' pages all grow old, and are forgotten some days later.
  if (page.tier == Tier::episodic && !page_path::session_of(page.path) && !is_pinned(page) && !page.compacted_at &&
      page.access_count == 0 && age > stale_after)
    findings.push_back(finding(
        "stale", info,
        fmt::format("Episodic page {} is {:.0f} days old with zero accesses", page.path, age),
        {page.path}));
  if (json::text_of(page.frontmatter, "kind") == "rule" || page.path.starts_with("_rules/"))
    findings.push_back(finding(
        "rule_suggestion", info,
        fmt::format(
            "Page {} looks like a durable project rule. Consider copying it into your project's "
            "CLAUDE.md / AGENTS.md so the agent sees it on every turn, not just when it remembers "
            "to call memory_query.",
            page.path),
        {page.path}));
  // A pin counts whether it is the page's own flag or stands in its frontmatter, see is_pinned.
  if (page.expires_at && is_pinned(page))
    findings.push_back(finding(
        "pinned_expiring", warning,
        fmt::format(
            "Page {} is pinned but carries an expires_at TTL; the forget sweep will hard-delete it "
            "when the TTL passes despite the pin. Remove one of the two.",
            page.path),
        {page.path}));
}

// --- What else is stored -------------------------------------------------------------------------

void check_sources(db::Connection& db, const Scope& scope, std::vector<LintFinding>& findings) {
  for (const auto& page : page_evidence::unfounded(db, scope))
    findings.push_back(finding(
        "ungrounded", info,
        fmt::format(
            "Page {} ({}) was compiled from {} {}, all of which have since been pruned or purged; "
            "verify its claims against current sessions or code",
            page.path, page.title, page.sources,
            page.sources == 1 ? "source observation" : "source observations"),
        {page.path}));
}

// Reports are matched against what the pages describe now, so one about a file or commit that a
// page no longer names is dropped. What is left becomes one finding for each page, file and
// commit.
void check_drift(db::Connection& db, const Scope& scope, const std::vector<SourceDrift>& drift,
                 std::vector<LintFinding>& findings) {
  if (drift.empty()) return;
  using Reference = std::tuple<std::string, std::string, std::string>;
  std::set<Reference> described;
  for (const DescribingPage& page : describing_pages(db, scope, Reader::everything()))
    for (const PageSource& source : page.source_files)
      described.emplace(page.path, source.path, source.commit);

  std::map<Reference, Drift> known;
  for (const SourceDrift& one : drift) {
    // Stray blanks and capitals in a report do no harm: " AB12 " is looked up as "ab12". Only the
    // commit is lowered, since paths may differ by case alone. The stored commit is compared as it
    // is, so it matches only in lower case.
    Reference reference(text::trim(one.page_path), text::trim(one.source_file),
                        text::ascii_lower(text::trim(one.recorded_commit)));
    if (!described.contains(reference)) continue;
    // When the key is there already, try_emplace hands back the old entry, and reports that
    // disagree are folded into the smaller status. So the order of the values in Drift decides
    // which message is told, not the order of the reports.
    Drift& status = known.try_emplace(std::move(reference), one.status).first->second;
    status = std::min(status, one.status);
  }
  // Sorted by page, file and commit, however the client sent them.
  for (const auto& [reference, status] : known) {
    const auto& [page, file, commit] = reference;
    const std::string message =
        status == Drift::modified
            ? fmt::format(
                  "Page {} references source file `{}` at commit {}, which has been modified since "
                  "that commit; re-verify the page against current code",
                  page, file, commit)
            : fmt::format(
                  "Page {} references source file `{}` (at commit {}), which is missing from the "
                  "repository; update or supersede the page",
                  page, file, commit);
    findings.push_back(finding("code_stale", warning, message, {page}));
  }
}

void check_links(db::Connection& db, const Scope& scope, std::vector<LintFinding>& findings) {
  for (const links::DanglingLink& link : links::dangling_across_projects(db, scope)) {
    // With a workspace the target reads "w/p:notes/a.md", without one "p:notes/a.md".
    const std::string workspace = link.to_workspace ? *link.to_workspace + "/" : "";
    const std::string target = fmt::format("{}{}:{}", workspace, link.to_project, link.to_path);
    const std::string message =
        link.project_exists
            ? fmt::format(
                  "Page {} links to {} but that page does not exist in project `{}` (missing, "
                  "renamed, or deleted) — a broken cross-project dependency",
                  link.from_path, target, link.to_project)
            : fmt::format(
                  "Page {} links to {} but project `{}` does not exist (typo or wrong name)",
                  link.from_path, target, link.to_project);
    // Lists only the page that links, since that is the one of this project that can be mended.
    findings.push_back(finding("broken_link", warning, message, {link.from_path}));
  }
  for (const auto& [from, to, has_target] : links::contradictions(db, scope)) {
    const std::string message =
        has_target ? fmt::format(
                         "Page {} declares it contradicts {} — reconcile them or supersede the "
                         "outdated one",
                         from, to)
                   : fmt::format(
                         "Page {} declares it contradicts {}, which does not resolve to a page "
                         "(deleted or renamed) — the declaration is stale",
                         from, to);
    // Lists both paths even when the second leads to no page.
    findings.push_back(finding("contradiction", warning, message, {from, to}));
  }
}

void check_feedback(db::Connection& db, const Scope& scope, std::vector<LintFinding>& findings) {
  for (const page_feedback::Complaint& complaint : page_feedback::complaints(db, scope)) {
    std::string message = fmt::format(
        "Page {} was flagged `{}` ({} {}, latest {})", complaint.path, record::name(complaint.kind),
        complaint.count, complaint.count == 1 ? "signal" : "signals", rfc3339(complaint.latest));
    // Comes last, so that the message ends with the reason as it was given.
    if (complaint.reason) message += ": " + *complaint.reason;
    findings.push_back(finding("feedback_flagged", warning, std::move(message), {complaint.path}));
  }
}

}  // namespace

std::vector<pages::Signals> reportable_pages(db::Connection& db, const Scope& scope,
                                             const std::unordered_set<std::string>& personal,
                                             Micros now) {
  // The variable does not hide the namespace of the same name, as lookup before `::` passes over
  // variables.
  std::vector<pages::Signals> pages = pages::signals(db, scope);
  std::erase_if(pages, [&](const pages::Signals& page) {
    return personal.contains(page.path) || page.is_expired(now);
  });
  return pages;
}

std::vector<LintFinding> check_pages(const std::vector<pages::Signals>& pages,
                                     const DecaySettings& decay, Micros now) {
  const double stale_after = days_until_stale(decay);
  std::vector<LintFinding> findings;
  for (const pages::Signals& page : pages) check_page(page, stale_after, now, findings);
  // Needs the whole list, so it follows the checks of single pages. The message quotes the key
  // that the titles share, which need not be how either page writes it.
  for (const auto& [title, paths] : pages_by_title(pages))
    if (paths.size() > 1)
      findings.push_back(finding("duplicate", warning,
                                 fmt::format("Multiple pages share title {}", text::quoted(title)),
                                 paths));
  return findings;
}

std::map<std::string, std::vector<std::string>> pages_by_title(
    const std::vector<pages::Signals>& pages) {
  std::map<std::string, std::vector<std::string>> by_title;
  // A title with an empty key is skipped, or else all such pages would count as duplicates of each
  // other.
  for (const pages::Signals& page : pages)
    if (!json::find(page.frontmatter, "merged_into"))
      if (std::string key = title_key(page.title); !key.empty())
        by_title[std::move(key)].push_back(page.path);
  // Makes the list independent of the order in which the pages came.
  for (auto& [title, paths] : by_title) std::ranges::sort(paths);
  return by_title;
}

std::vector<LintFinding> check_references(db::Connection& db, const Scope& scope,
                                          const std::vector<SourceDrift>& drift) {
  std::vector<LintFinding> findings;
  check_sources(db, scope, findings);
  check_drift(db, scope, drift, findings);
  check_links(db, scope, findings);
  check_feedback(db, scope, findings);
  return findings;
}

}  // namespace orvane::knowledge
