/*
 * Finds groups of cold pages whose vectors lie close together and works out the writes that make
 * one page of each group. cold_clusters chooses the groups, read_cluster fetches their current
 * texts, and merge builds the new survivor and a stub for each other page. Nothing is written
 * here: the caller gets guarded writes, each bound to the version that was read. The survivor
 * comes first in every list, and merge relies on that.
 */
#include "knowledge/upkeep/merging.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <map>
#include <unordered_map>

#include "core/page_path.h"
#include "store/search/page_vectors.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {
namespace {

// Moves the pages out of where `pages` points, so no page may be in two groups. The group needs at
// least two members, or `others` would be empty.
ColdCluster cluster_of(const std::vector<std::size_t>& group, std::vector<ColdPage*>& pages,
                       float radius) {
  std::vector<ColdPage> members;
  for (const std::size_t place : group) members.push_back(std::move(*pages[place]));
  // Among equals the last one.
  const auto best = std::prev(
      std::max_element(members.rbegin(), members.rend(), [](const ColdPage& a, const ColdPage& b) {
        // Searching from the back finds the last of the greatest. base() points one past it, hence
        // the step back: for scores 0.1, 0.2, 0.2 the third page survives.
        return a.score < b.score;
      }).base());
  // Taken out before the erase, which destroys the element and makes `best` invalid.
  ColdPage survivor = std::move(*best);
  members.erase(best);
  return {std::move(survivor), std::move(members), radius};
}

// Frontmatter that is no object counts as empty, so that callers can add properties to the result.
json::Object members_of(const json::Value& frontmatter) {
  return frontmatter.is_object() ? frontmatter.get_object() : json::Object();
}

}  // namespace

std::vector<ColdCluster> cold_clusters(db::Connection& db, const Scope& project,
                                       std::vector<ColdPage> cold, const VectorSpace& space,
                                       const ClusterSettings& settings) {
  std::erase_if(cold,
                [](const ColdPage& one) { return one.page.compacted_at || one.page.expires_at; });
  if (cold.size() < 2) return {};
  constexpr std::size_t most_compared = 4000;
  // Best first, so that the cut below drops the pages with the lowest scores. Equal scores keep
  // their order.
  std::ranges::stable_sort(cold, std::greater(), &ColdPage::score);
  // Without the minimum, resize would fill a short list up with blank pages.
  cold.resize(std::min(cold.size(), most_compared));
  // Points into `cold`, which must not be sorted or resized from here on.
  std::unordered_map<Uuid, ColdPage*> by_id;
  for (ColdPage& one : cold) by_id.emplace(one.page.id, &one);

  // Both lists grow together: the numbers that find_clusters gives for `vectors` are used as
  // places in `pages`.
  struct Points {
    std::vector<ColdPage*> pages;
    std::vector<std::vector<float>> vectors;
  };
  std::map<std::optional<std::string>, Points> by_owner;  // pages may only meet others of their own
  each_stored_vector(db, project.project, space,
                     [&](const Uuid& page, const std::vector<float>& vector) {
                       // Vectors of pages that are not cold are passed over, and a cold page
                       // without a vector in this space joins no group.
                       const auto found = by_id.find(page);
                       if (found == by_id.end()) return;
                       Points& points = by_owner[found->second->page.owner];
                       points.pages.push_back(found->second);
                       points.vectors.push_back(vector);
                     });

  std::vector<ColdCluster> clusters;
  for (auto& [owner, points] : by_owner) {
    // Runs once for each owner, and once for the pages that have none, so the radius may differ
    // between them.
    const Clusters found = find_clusters(points.vectors, settings);
    for (const std::vector<std::size_t>& group : found.groups)
      if (group.size() > 1) clusters.push_back(cluster_of(group, points.pages, found.radius));
  }
  return clusters;
}

// --- How -----------------------------------------------------------------------------------------

// Stored: the ids tell later readers what a text was made from.
const MergeManner merge_by_rules = {
    "a3_merge:", "_Merged {} near-duplicate cold page(s): {} (A3 cold-cluster dedup)._",
    "This page was merged into [[{}]] by A3 cold-cluster dedup.\n\n"
    "_Merged into the survivor below by A3 cold-cluster dedup. This page's full pre-merge body "
    "is retained in git history and the supersession chain, and can be recovered with "
    "`restore-page`._\n"};
// The texts are filled in at run time, so a blank that does not fit makes fmt throw instead of
// failing to compile. The note takes the number first, then the paths.
const MergeManner merge_by_model = {
    "b2_dream:",
    "_Merged {} near-duplicate cold page(s) by the LLM dream pass (B2): {}. Each source's full "
    "pre-merge body is retained in git history and the supersession chain, and can be recovered "
    "with `restore-page`._",
    "This page was merged into [[{}]] by the LLM dream pass (B2).\n\n"
    "_Its full pre-merge body is retained in git history and the supersession chain, and can be "
    "recovered with `restore-page`._\n"};

std::optional<std::vector<PageToMerge>> read_cluster(db::Connection& db, const Scope& project,
                                                     const ColdCluster& cluster) {
  std::vector<PageToMerge> pages;
  const auto read = [&](const ColdPage& cold) {
    // A path may by now hold another version, which its id gives away. One such page gives up the
    // whole cluster.
    auto page = pages::latest(db, project, cold.page.path);
    if (!page || page->id != cold.page.id) return false;
    pages.push_back({cold.page.path, *std::move(page)});
    return true;
  };
  if (!read(cluster.survivor) || !std::ranges::all_of(cluster.others, read)) return std::nullopt;
  return pages;
}

// Expects the list from read_cluster: the first page is the survivor, and an empty list is not
// allowed.
std::vector<GuardedWrite> merge(const Scope& project, const std::vector<PageToMerge>& pages,
                                const MergeManner& manner, std::string body,
                                json::Value frontmatter) {
  const PageToMerge& survivor = pages.front();
  const std::span others(pages.begin() + 1, pages.end());
  std::vector<std::string> paths;
  std::vector<PageEvidence> evidence;
  // Starts with the survivor and can only sink as the others are read.
  TrustClass trust = survivor.page.trust;
  for (const PageToMerge& other : others) {
    paths.push_back(other.path);
    evidence.push_back(
        {PageEvidenceKind::reconsolidation, std::string(manner.evidence) + other.page.id.text()});
    trust = std::min(trust, other.page.trust);
  }
  // Starts from what the caller passes, not from the survivor's own frontmatter, so whatever
  // should stay must be in it. A merged_from in it is replaced.
  json::Object properties = members_of(frontmatter);
  properties["merged_from"] = record::to_json(paths);
  const std::string note =
      fmt::format(fmt::runtime(manner.survivor_note), paths.size(), fmt::join(paths, ", "));

  // Titles may have stood in the texts.
  const bool has_title = !json::text_of(json::Value(properties), "title").empty();
  std::vector<GuardedWrite> writes;
  // The old title is passed on only if the new frontmatter has none, so the two cannot disagree.
  writes.push_back({{.scope = project,
                     .path = survivor.path,
                     .body = fmt::format("{}\n\n{}\n", body, note),
                     .title = has_title ? std::nullopt : std::optional(survivor.page.title),
                     .frontmatter = std::move(properties),
                     .tier = survivor.page.tier,
                     .evidence = std::move(evidence),
                     .trust = trust},
                    pages::Seen{survivor.page.id}});
  for (const PageToMerge& other : others) {
    // Keeps the page's other properties, but not the summary and abstract, which told of the text
    // that the stub replaces. pages_by_title and is_merged_away look for merged_into.
    json::Object rest = members_of(other.page.frontmatter);
    rest.erase("summary");
    rest.erase("abstract");
    rest["compacted"] = true;
    rest["merged_into"] = survivor.path;
    writes.push_back({{.scope = project,
                       .path = other.path,
                       .body = fmt::format(fmt::runtime(manner.stub), survivor.path),
                       .title = other.page.title,
                       .frontmatter = std::move(rest),
                       .tier = other.page.tier},
                      pages::Seen{other.page.id}});
  }
  return writes;
}

}  // namespace orvane::knowledge
