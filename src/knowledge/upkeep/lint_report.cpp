/*
 * Keeps a single page with the findings of the latest lint, and uses it as the memory between
 * runs. The body is for readers; the frontmatter also holds the model's findings and the drift of
 * source files, which last_pass() and last_drift() take back out of pages that were already
 * loaded. publish() writes the page only when its content has changed, removes it when there is
 * nothing to tell, and clears away the dated reports. Since people can edit the page, whatever is
 * read back may be malformed and then counts as absent.
 */
#include "knowledge/upkeep/lint_report.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"

namespace orvane::knowledge::lint_report {
namespace {

constexpr log::Target log_lint{"orvane_consolidate::lint"};

constexpr std::string_view path = "_lint/report.md";
// Applied when writing and again when reading, as an edited page may hold more.
constexpr std::size_t most_kept = 50;  // of the model's findings

// Once there was a report for each day.
bool is_former_report(const std::string& page) {
  // Has to match the whole path, so the current report is not taken for a former one.
  static const RE2 dated(R"(_lint/\d{4}-\d{2}-\d{2}\.md)");
  return RE2::FullMatch(page, dated);
}

// The pointer leads into `pages` and is good only as long as that vector is unchanged.
const pages::Signals* report_among(const std::vector<pages::Signals>& pages) {
  const auto found = std::ranges::find(pages, path, &pages::Signals::path);
  return found == pages.end() ? nullptr : &*found;
}

std::string body_of(const std::vector<LintFinding>& findings,
                    const std::optional<ModelPass>& pass) {
  std::string body = fmt::format("# Lint findings\n\n{} finding(s).\n\n", findings.size());
  // The time is part of the body, so a new pass makes the page differ even if it found the same.
  // Otherwise write() would skip it and the new time would not be stored.
  if (pass) body += fmt::format("LLM contradiction pass: {}.\n\n", pass->checked_at);
  std::size_t number = 0;
  for (const LintFinding& finding : findings) {
    body += fmt::format("## {} — {} ({})\n\n{}\n\n", ++number, finding.kind, finding.severity,
                        finding.message);
    if (finding.detail) body += *finding.detail + "\n\n";
    if (finding.pages.empty()) continue;
    body += "Pages:\n";
    for (const std::string& page : finding.pages) body += fmt::format("- `{}`\n", page);
    body += "\n";
  }
  return body;
}

// Whoever shows a project's state reads the first three.
json::Object frontmatter_of(const std::vector<LintFinding>& findings, const Kept& kept) {
  constexpr std::size_t most_pages = 5;
  std::vector<std::string> warned;
  // Collects different pages in the order of the findings: warnings about a and b, then b and c,
  // give a, b, c. It stops adding at five, while `warnings` below counts every warning.
  for (const LintFinding& finding : findings)
    if (finding.is_warning())
      for (const std::string& page : finding.pages)
        if (warned.size() < most_pages && std::ranges::count(warned, page) == 0)
          warned.push_back(page);
  json::Object frontmatter = {
      {"kind", "lint-report"},
      {"findings", findings.size()},
      {"warnings", std::ranges::count_if(findings, &LintFinding::is_warning)},
      {"warning_pages", record::to_json(warned)}};
  // Without a pass both fields are left out, and last_pass() then finds none.
  if (const auto& pass = kept.pass) {
    const auto& all = pass->findings;
    // The smaller of the two sizes keeps the end of the range inside the list when there are fewer
    // than the limit.
    const std::vector<LintFinding> first(
        all.begin(), all.begin() + static_cast<std::ptrdiff_t>(std::min(all.size(), most_kept)));
    frontmatter["llm_checked_at"] = pass->checked_at;
    frontmatter["llm_findings"] = record::to_json(first);
  }
  if (!kept.drift.empty()) frontmatter["code_stale"] = record::to_json(kept.drift);
  return frontmatter;
}

// Pages grow older each day. That alone is nothing new.
std::string without_ages(std::string body) {
  // Makes " is 40 days old with " and " is 41 days old with " equal. It serves only the
  // comparison; the page that is written keeps its numbers.
  static const RE2 age(R"( is \d+ days old with )");
  RE2::GlobalReplace(&body, age, " is old with ");
  // body_of() ends with blank lines, which must not count as a change if the stored body lacks
  // them.
  return std::string(text::trim(body));
}

// Both return whether something changed.

bool write(Wiki& wiki, const Scope& project, const std::vector<LintFinding>& findings,
           const Kept& kept) {
  std::string body = body_of(findings, kept.pass);
  const auto present =
      wiki.store().read([&](db::Connection& db) { return pages::latest(db, project, path); });
  // Returning here also leaves the old title, so its date is that of the last change and not of
  // the last run.
  if (present && without_ages(present->body) == without_ages(body)) return false;
  wiki.write({.scope = project,
              .path = std::string(path),
              .body = std::move(body),
              .title = "Lint report " + utc_date(now_micros()),
              .frontmatter = frontmatter_of(findings, kept),
              .trust = TrustClass::model_generated},
             {});
  return true;
}

// A report that somebody has just changed stays.
bool remove(Wiki& wiki, const Scope& project, const pages::Signals& page,
            std::string_view complaint) {
  // The id names the version that was loaded with the other pages. A failure is logged and counts
  // as no change, so tidying up cannot make the whole lint fail.
  try {
    return wiki.remove({project, page.path}, {}, page.id);
  } catch (const std::exception& error) {
    log_lint.warn(complaint, {{"path", page.path}, {"error", describe(error)}});
    return false;
  }
}

}  // namespace

void publish(Wiki& wiki, const Scope& project, const std::vector<pages::Signals>& pages,
             const std::vector<LintFinding>& findings, const Kept& kept) {
  bool has_changes = false;
  // With no findings the page goes, and the pass and drift kept in it go too. If there is no page
  // either, nothing is done.
  if (!findings.empty())
    has_changes = write(wiki, project, findings, kept);
  else if (const pages::Signals* const report = report_among(pages))
    has_changes =
        remove(wiki, project, *report, "lint: could not remove clean project's stale report");
  // Runs whether or not there were findings. `|=` calls remove() for each former report even when
  // has_changes is already true; a short-circuiting `||` would skip it.
  for (const pages::Signals& page : pages)
    if (is_former_report(page.path))
      has_changes |= remove(wiki, project, page, "lint: could not prune legacy dated report");
  // One checkpoint covers the report and all removals, and a run that changed nothing leaves none.
  if (has_changes) wiki.history().checkpoint(fmt::format("lint: {} finding(s)", findings.size()));
}

std::optional<ModelPass> last_pass(const std::vector<pages::Signals>& pages) {
  const pages::Signals* const report = report_among(pages);
  if (!report) return std::nullopt;
  const json::Value* const checked_at = json::find(report->frontmatter, "llm_checked_at");
  const json::Value* const findings = json::find(report->frontmatter, "llm_findings");
  if (!checked_at || !findings) return std::nullopt;
  ModelPass pass;
  try {
    pass = record::from_json<ModelPass>({{"checked_at", *checked_at}, {"findings", *findings}});
  } catch (const record::Error&) {
    return std::nullopt;  // people may edit the page
  }
  // The time is needed to tell which pages have changed since, so a pass without a readable one is
  // of no use.
  const auto then = parse_rfc3339(pass.checked_at);
  if (!then) return std::nullopt;
  // A finding is dropped as soon as one of its pages is gone or was updated after the pass,
  // because the model judged a text that no longer stands. One that names no pages stays.
  std::erase_if(pass.findings, [&](const LintFinding& finding) {
    return std::ranges::any_of(finding.pages, [&](const std::string& about) {
      const auto page = std::ranges::find(pages, about, &pages::Signals::path);
      return page == pages.end() || page->updated_at > *then;
    });
  });
  // Comes after the dropping, so outdated findings do not take the places of those that still
  // hold.
  if (pass.findings.size() > most_kept) pass.findings.resize(most_kept);
  return pass;
}

std::vector<SourceDrift> last_drift(const std::vector<pages::Signals>& pages) {
  const pages::Signals* const report = report_among(pages);
  // A missing field means no drift, which matches frontmatter_of() leaving it out when the list is
  // empty.
  const json::Value* const drift = report ? json::find(report->frontmatter, "code_stale") : nullptr;
  if (!drift) return {};
  try {
    return record::from_json<std::vector<SourceDrift>>(*drift);
  } catch (const record::Error&) {
    return {};  // people may edit the page
  }
}

}  // namespace orvane::knowledge::lint_report
