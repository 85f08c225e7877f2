/*
 * Judges the form of a page by a short list of faults and compares it with the page as it was.
 * `faults_of` collects the faults, `score` makes a number of them, and `structure_score` fails a
 * page only for those that the earlier text did not have.
 */
#include "knowledge/reviews/structure_score.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <re2/re2.h>
#include <vector>

#include "base/text.h"
#include "knowledge/reviews/anchored_edits.h"

namespace orvane::knowledge {
namespace {

// The views point to string literals, so they outlive `body`. Title and placeholder are checked
// for every page, the rest by the directory in `path`.
std::vector<std::string_view> faults_of(std::string_view path, std::string_view body) {
  constexpr std::size_t longest_rule = 4000;  // in bytes
  // Matches "1. log in", "1) log in" and "- log in" at the start of a line, but not "1.log in".
  // The placeholder has to be a whole word in capitals.
  static const RE2 placeholder(R"(\b(?:TODO|TBD)\b)"), step(R"((?m)^\s*(?:\d+[.)]|[-*+])\s+\S)");
  const auto sections = sections_of(body);
  const auto has_text = [&] {
    return std::ranges::any_of(text::split(body, '\n'), [](std::string_view line) {
      return !text::is_blank(line) && !line.starts_with('#');
    });
  };
  std::vector<std::string_view> faults;
  const auto check = [&](bool is_fault, std::string_view text) {
    if (is_fault) faults.push_back(text);
  };
  check(count_titles(sections) == 0, "missing H1 heading");
  if (path.starts_with("_rules/")) {
    check(!has_text(), "rule has no text beyond its heading");
    check(body.size() > longest_rule, "rule is too long for an agent instruction");
  }
  if (path.starts_with("procedures/")) {
    check(std::ranges::count(sections, 2u, &PageSection::level) == 0,
          "procedure has no ## section");
    check(!RE2::PartialMatch(body, step), "procedure has no list of steps");
  }
  check(RE2::PartialMatch(body, placeholder), "contains TODO/TBD placeholder");
  return faults;
}

// Two faults give 0.5. No path can collect more than four, so the score stays between 0 and 1.
double score(const std::vector<std::string_view>& faults) {
  return 1 - 0.25 * static_cast<double>(faults.size());
}

}  // namespace

Verdict structure_score(std::string_view path, std::string_view before, std::string_view after) {
  std::vector<std::string_view> faults = faults_of(path, after);
  Verdict verdict{.score_after = score(faults)};
  if (!text::is_blank(before)) {
    const auto earlier = faults_of(path, before);
    verdict.score_before = score(earlier);
    std::erase_if(faults,
                  [&](std::string_view fault) { return std::ranges::count(earlier, fault); });
  }
  verdict.passed = faults.empty();
  if (!faults.empty()) verdict.reason = fmt::format("{}", fmt::join(faults, "; "));
  return verdict;
}

const record::Table& Verdict::table() {
  using V = Verdict;
  static const auto table = record::Table::of<V>(
      "AutoImproveEvalResponse", {
                                     record::required<&V::passed>("passed"),
                                     record::optional<&V::score_before>("score_before"),
                                     record::optional<&V::score_after>("score_after"),
                                     record::optional<&V::reason>("reason"),
                                 });
  return table;
}

}  // namespace orvane::knowledge
