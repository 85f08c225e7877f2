/*
 * Looks for pages whose claims may clash, in two separate ways over the same choice of lasting
 * pages. The first compares stored vectors among the least read and reports pairs whose cosine
 * falls within a band. The second shows previews of the most read to a model, then cleans its
 * answer and drops findings on pages that changed meanwhile. The map of shown paths and versions
 * ties its steps together: it is filled while the prompt is built, decides which named pages are
 * believed, and serves for the comparison afterwards.
 */
#include "knowledge/upkeep/contradictions.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <tuple>

#include "base/embedded.h"
#include "base/text.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "knowledge/ask.h"
#include "knowledge/upkeep/clusters.h"
#include "store/pages/pages.h"
#include "store/search/page_vectors.h"

namespace orvane::knowledge {
namespace {

// Returns pointers into the given list, so that list must outlive the result and not grow
// meanwhile. Tiers below semantic are left out, as is what lies under _lint/.
std::vector<const pages::Signals*> lasting_pages(const std::vector<pages::Signals>& pages) {
  std::vector<const pages::Signals*> lasting;
  for (const pages::Signals& page : pages)
    if (page.tier >= Tier::semantic && !page.path.starts_with("_lint/")) lasting.push_back(&page);
  return lasting;
}

template <class T>
void keep_first(std::vector<T>& items, std::size_t most) {
  if (items.size() > most) items.resize(most);
}

// --- What a model finds --------------------------------------------------------------------------

// By path, with the version that the model was shown.
using Shown = std::map<std::string, Uuid>;

std::string previews(db::Connection& db, const Scope& project,
                     const std::vector<const pages::Signals*>& pages, Shown& shown) {
  constexpr std::size_t preview = 400;
  std::string text;
  for (const pages::Signals* listed : pages) {
    // A page gone since the listing is skipped and stays out of `shown`, so findings can't name it
    // later.
    const auto page = pages::latest(db, project, listed->path);
    if (!page) continue;
    shown.emplace(listed->path, page->id);
    text += fmt::format("## `{}`\n\n{}\n\n---\n\n", listed->path,
                        first_characters(page->body, preview));
  }
  return text;
}

std::string one_line(std::string_view text, std::size_t longest) {
  return text::shortened_to_characters(text::collapse_white_space(text), longest);
}

// Those that the model was shown, each once.
std::vector<std::string> known_pages(const std::vector<std::string>& named, const Shown& shown) {
  std::vector<std::string> known;
  for (const std::string& name : named) {
    // Models may wrap paths in backticks or spaces; both are taken off before the lookup.
    const std::string path = text::replace_all(std::string(text::trim(name)), "`", "");
    if (shown.contains(path) && std::ranges::count(known, path) == 0) known.push_back(path);
  }
  return known;
}

// Models make up pages, repeat themselves and write more than anybody reads. All of it would stand
// in a page that agents are told to read.
std::vector<LintFinding> usable(const std::vector<LintFinding>& answered, const Shown& shown) {
  constexpr std::size_t most = 50, longest_message = 1000, longest_detail = 4000;
  constexpr std::string_view kinds[] = {"contradiction", "stale", "duplicate"};
  std::vector<LintFinding> findings;
  for (const LintFinding& given : answered) {
    // An unknown kind becomes "other" and a severity other than "info" a warning, so the finding
    // itself survives a wrong label.
    LintFinding finding{.kind = std::ranges::count(kinds, given.kind) ? given.kind : "other",
                        .severity = given.severity == "info" ? "info" : "warning",
                        .message = one_line(given.message, longest_message),
                        .pages = known_pages(given.pages, shown)};
    // What is left of a pair says nothing.
    const bool is_made_up =
        finding.pages.size() < std::clamp<std::size_t>(given.pages.size(), 1, 2);
    // A finding that names no page needs 1 and is dropped, one that names 1 needs that one, and
    // one that names 3 needs 2 known ones. A page named twice counts once, so such a pair goes
    // too.
    if (finding.message.empty() || is_made_up) continue;
    if (given.detail && !text::is_blank(*given.detail))
      finding.detail = text::shortened_to_characters(text::trim(*given.detail), longest_detail);
    if (std::ranges::count(findings, finding) == 0) findings.push_back(std::move(finding));
    if (findings.size() == most) break;
  }
  return findings;
}

// Somebody may have mended a page while the model was thinking.
void drop_mended(db::Connection& db, const Scope& project, const Shown& shown,
                 std::vector<LintFinding>& findings) {
  // One changed page is enough to drop the finding. The lookup with at() can't fail, because
  // known_pages let through nothing but keys of `shown`.
  std::erase_if(findings, [&](const LintFinding& finding) {
    return std::ranges::any_of(finding.pages, [&](const std::string& path) {
      return pages::latest_id(db, project, path) != shown.at(path);
    });
  });
}

}  // namespace

std::vector<LintFinding> find_similar_pages(Store& store, const Scope& project,
                                            const std::vector<pages::Signals>& all,
                                            const VectorSpace& space, const SimilarityBand& band) {
  constexpr std::size_t most_pages = 60, most_findings = 25;
  auto pages = lasting_pages(all);
  // Least read first, then longest unchanged; the path settles ties, so the choice doesn't depend
  // on the order of the listing.
  std::ranges::sort(pages, {}, [](const pages::Signals* page) {
    return std::tie(page->access_count, page->updated_at, page->path);
  });
  keep_first(pages, most_pages);
  if (pages.size() < 2) return {};

  // Both maps hold views of the paths in `all`, which outlives them. Pages without a stored vector
  // drop out here.
  std::map<Uuid, std::string_view> paths;
  for (const pages::Signals* page : pages) paths.emplace(page->id, page->path);
  std::map<std::string_view, std::vector<float>> vectors;
  store.read([&](db::Connection& db) {
    each_stored_vector(db, project.project, space,
                       [&](const Uuid& page, const std::vector<float>& vector) {
                         if (const auto path = paths.find(page); path != paths.end())
                           vectors.emplace(path->second, vector);
                       });
  });

  std::vector<LintFinding> findings;
  // Each pair is met once, with the path that sorts first as `one`: 60 pages give up to 1,770
  // pairs.
  for (auto one = vectors.begin(); one != vectors.end(); ++one) {
    for (auto other = std::next(one); other != vectors.end(); ++other) {
      // Vectors that can't be compared lie 1 apart, which makes a cosine of 0.
      const float cosine = 1 - cosine_distance(one->second, other->second);
      // With a band from 0.8 to 0.9, a cosine of 0.8 is reported and one of 0.9 is not.
      if (cosine < band.from || cosine >= band.to) continue;
      findings.push_back(
          {.kind = "similarity_candidate",
           .severity = "info",
           .message =
               fmt::format("Pages {} and {} are similar (cosine {:.2f}) but not a near-duplicate. "
                           "Similarity does not establish a contradiction or supersession; inspect "
                           "the pair for compatible or conflicting claims.",
                           one->first, other->first, cosine),
           .pages = {std::string(one->first), std::string(other->first)}});
      // The limit cuts in path order, not by similarity.
      if (findings.size() == most_findings) return findings;
    }
  }
  return findings;
}

ModelPass find_contradictions(Store& store, const projects::Project& project,
                              const std::vector<pages::Signals>& all, llm::Model& model,
                              bool is_awaited, const std::stop_token& stop) {
  constexpr std::size_t most_pages = 20;
  auto pages = lasting_pages(all);
  // Stable, so pages read equally often keep the order of the listing.
  std::ranges::stable_sort(pages, std::greater(), &pages::Signals::access_count);
  keep_first(pages, most_pages);

  Shown shown;
  // The texts are copied out within this read, so the store isn't held while the model thinks.
  const std::string texts =
      store.read([&](db::Connection& db) { return previews(db, project.scope, pages, shown); });
  // One page has nothing to contradict, so no model is asked; the pass still counts as done now.
  if (shown.size() < 2) return {rfc3339(now_micros()), {}};
  const llm::Request request{
      .system = std::string(embedded::text("knowledge/prompts/lint.txt")),
      .messages = {{llm::Role::user,
                    "Audit the following wiki pages for contradictions, stale claims, or duplicate "
                    "information. Return a LintReport with one finding per issue.\n\n" +
                        texts}},
      .max_tokens = 32'000,
      .temperature = 0.1f};
  const llm::Call call{.workload = llm::Workload::lint,
                       .scope = {project.workspace_name, project.name},
                       .stop = stop,
                       .is_awaited = is_awaited};
  ModelPass pass{.findings = usable(ask<LintReport>(model, request, call).findings, shown)};
  store.read([&](db::Connection& db) { drop_mended(db, project.scope, shown, pass.findings); });
  pass.checked_at = rfc3339(now_micros());
  return pass;
}

}  // namespace orvane::knowledge
