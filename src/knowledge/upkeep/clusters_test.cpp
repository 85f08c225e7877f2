/*
 * Checks the distance between vectors and the grouping built on it, with points on a circle whose
 * distances follow from their angles alone.
 */
#include "knowledge/upkeep/clusters.h"

#include <cmath>
#include <gmock/gmock.h>
#include <limits>

namespace orvane::knowledge {
namespace {

using testing::ElementsAre;
using Vector = std::vector<float>;

// Points on a circle: those 0.1 apart have a cosine distance of 0.005.
std::vector<Vector> at(std::initializer_list<float> angles) {
  std::vector<Vector> points;
  for (const float angle : angles) points.push_back({std::cos(angle), std::sin(angle)});
  return points;
}

TEST(ClustersTest, DistanceIsOneWhereNothingCanBeCompared) {
  // Neither this vector nor the -3 below has length 1, so both show that length doesn't count,
  // just direction.
  Vector long_one(20, 0.5f);
  EXPECT_NEAR(cosine_distance(long_one, long_one), 0, 1e-6);
  EXPECT_NEAR(cosine_distance(Vector{1, 0}, Vector{-3, 0}), 2, 1e-6);
  EXPECT_EQ(cosine_distance(Vector{1, 0}, Vector{1}), 1);
  EXPECT_EQ(cosine_distance(Vector{0, 0}, Vector{0, 0}), 1);
  EXPECT_EQ(cosine_distance(Vector{}, Vector{}), 1);
}

TEST(ClustersTest, ChainsOfNearPointsAreOneGroup) {
  EXPECT_THAT(find_clusters(at({0, 2, 0.1f, 2.1f, 0.2f, 4}), {}).groups,
              ElementsAre(ElementsAre(0, 2, 4), ElementsAre(1, 3)));
  EXPECT_THAT(find_clusters(at({0, 2, 0.1f, 2.1f, 0.2f, 4}), {.min_points = 3}).groups,
              ElementsAre(ElementsAre(0, 2, 4)));
  EXPECT_THAT(find_clusters(at({0}), {}).groups, ElementsAre());
  // Empty vectors lie 1 apart, beyond the radius, so they form no group.
  EXPECT_THAT(find_clusters({{}, {}}, {}).groups, ElementsAre());
}

TEST(ClustersTest, TheRadiusHasALimitWhateverIsSet) {
  constexpr float infinite = std::numeric_limits<float>::infinity();
  // The two points lie about 0.93 apart, so it is the limit that shows.
  for (const float set : {0.0f, -1.0f, infinite, std::nanf("")})
    EXPECT_FLOAT_EQ(find_clusters(at({0, 1.5f}), {.max_radius = set}).radius, 0.15f) << set;
  EXPECT_FLOAT_EQ(find_clusters(at({0, 1.5f}), {.max_radius = 0.4f}).radius, 0.4f);
}

}  // namespace
}  // namespace orvane::knowledge
