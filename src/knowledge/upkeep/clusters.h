// Groups of texts that say nearly the same, found by their vectors.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace orvane::knowledge {

// From 0 for the same direction to 2 for the opposite one. What can't be compared lies 1 apart.
float cosine_distance(std::span<const float> a, std::span<const float> b);

// As people set them: what makes no sense stands for the default.
struct ClusterSettings {
  std::uint64_t min_points = 0;  // that lie near each other, the first included; 2
  float max_radius = 0;          // 0.15
};

struct Clusters {
  float radius = 0;  // within which points count as near: as the points suggest, up to the greatest
  std::vector<std::vector<std::size_t>> groups{};  // of places in the list
};

// By DBSCAN: a group is what a chain of near points holds together. Compares each point with each
// other, twice: 4,000 take about a second.
Clusters find_clusters(const std::vector<std::vector<float>>& points,
                       const ClusterSettings& settings);

}  // namespace orvane::knowledge
