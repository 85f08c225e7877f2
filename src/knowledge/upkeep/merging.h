// Cold pages that say nearly the same become one. The page that is worth most takes in the others,
// and each of those says where it went. Their texts stay in the history.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/vector_space.h"
#include "knowledge/upkeep/clusters.h"
#include "knowledge/upkeep/retention_score.h"
#include "store/pages/pages.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

// --- Which pages ---------------------------------------------------------------------------------

struct ColdCluster {
  ColdPage survivor;
  std::vector<ColdPage> others;  // at least one
  float radius;
};

// Among the pages that are worth most: each is compared with each other, and more would take
// minutes. Pages that were shortened or merged before stay as they are, and those that expire take
// nobody in. What one person's sessions tell is never mixed with anything else.
std::vector<ColdCluster> cold_clusters(db::Connection& db, const Scope& project,
                                       std::vector<ColdPage> cold, const VectorSpace& space,
                                       const ClusterSettings& settings);

// --- How -----------------------------------------------------------------------------------------

// Who merges, and what pages say of it.
struct MergeManner {
  std::string_view evidence;       // begins the ids of what the new text was made from
  std::string_view survivor_note;  // with blanks for the number of others and their paths
  std::string_view stub;  // the text of a page that went into another, with a blank for its path
};
extern const MergeManner merge_by_rules;
extern const MergeManner merge_by_model;

struct PageToMerge {
  std::string path;
  pages::Page page;
};

// The pages of a cluster as they are, the survivor first. Nothing when one has changed since it was
// chosen.
std::optional<std::vector<PageToMerge>> read_cluster(db::Connection& db, const Scope& project,
                                                     const ColdCluster& cluster);

// Makes `body` and `frontmatter` the survivor's, and what the others say instead. All of it is
// trusted like the least trusted of them, and holds only for the versions that were read.
std::vector<GuardedWrite> merge(const Scope& project, const std::vector<PageToMerge>& pages,
                                const MergeManner& manner, std::string body,
                                json::Value frontmatter);

}  // namespace orvane::knowledge
