/*
 * Groups vectors by density, as DBSCAN does, with the cosine distance as measure. find_clusters()
 * first derives a radius from the distances to near neighbours, capped by the settings, and then
 * grows each group from a point with enough neighbours within it. Points that no group reaches are
 * left out of the result. Distances are computed anew whenever they are needed, so the time grows
 * with the square of the number of vectors.
 */
#include "knowledge/upkeep/clusters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>

namespace orvane::knowledge {
namespace {

// Several sums side by side, which the processor can add up at once.
float product(std::span<const float> a, std::span<const float> b) {
  // b must be at least as long as a, which distance() checks beforehand. Of 20 values, 16 go
  // through the lanes and the last 4 through the loop at the end.
  constexpr std::size_t width = 16;
  std::array<float, width> sums{};
  std::size_t i = 0;
  for (; i + width <= a.size(); i += width)
    for (std::size_t lane = 0; lane < width; ++lane) sums[lane] += a[i + lane] * b[i + lane];
  float sum = 0;
  for (const float lane : sums) sum += lane;
  for (; i < a.size(); ++i) sum += a[i] * b[i];
  return sum;
}

float length(std::span<const float> vector) {
  return std::sqrt(product(vector, vector));
}

float distance(std::span<const float> a, float a_length, std::span<const float> b, float b_length) {
  // Vectors of different size or without length have no angle between them and count as unrelated.
  // The negated comparison catches NaN as well.
  if (a.size() != b.size() || !(a_length > 0) || !(b_length > 0)) return 1;
  // Rounding can push the result slightly out of the range from 0 to 2.
  return std::clamp(1 - product(a, b) / (a_length * b_length), 0.0f, 2.0f);
}

class Points {
 public:
  explicit Points(const std::vector<std::vector<float>>& points) : points_(points) {
    for (const std::vector<float>& point : points) lengths_.push_back(length(point));
  }
  std::size_t size() const { return points_.size(); }
  float between(std::size_t a, std::size_t b) const {
    return distance(points_[a], lengths_[a], points_[b], lengths_[b]);
  }
  // The point itself is among them.
  std::vector<std::size_t> near(std::size_t point, float radius) const {
    std::vector<std::size_t> found;
    for (std::size_t other = 0; other < size(); ++other)
      if (between(point, other) <= radius) found.push_back(other);
    return found;
  }

 private:
  // Only a reference, so the vectors must outlive this object.
  const std::vector<std::vector<float>>& points_;
  std::vector<float> lengths_;
};

// Where the distances to the nearest neighbours, in their order, begin to rise steeply: the point
// of the curve that lies farthest from the line between its ends.
float knee(const std::vector<float>& rising) {
  // Two values leave nothing between the ends, so the larger one is taken. The list must not be
  // empty.
  if (rising.size() <= 2) return rising.back();
  const double rise = rising.back() - rising.front();
  const double run = static_cast<double>(rising.size() - 1);
  std::size_t farthest = 0;
  double most = -1;
  for (std::size_t i = 0; i < rising.size(); ++i) {
    // Dividing by the length of the line is left out, as it is the same for every point. For 0.1,
    // 0.1, 0.1, 0.5 the values are 0, 0.4, 0.8 and 0, so the third point wins and the radius is
    // 0.1.
    const double off = std::abs(static_cast<double>(i) * rise - (rising[i] - rising.front()) * run);
    if (off > most) {
      most = off;
      farthest = i;
    }
  }
  return rising[farthest];
}

float suggested_radius(const Points& points, std::size_t min_points) {
  std::vector<float> nearest;
  std::vector<float> distances(points.size() - 1);
  // The index of the wanted neighbour, counted from 0: with 10 points and min_points 3 it is 2,
  // the third nearest. With only 3 points there are 2 others, and it is 1. This needs at least two
  // points and min_points above 0, which find_clusters() sees to.
  const auto wanted = static_cast<std::ptrdiff_t>(std::min(distances.size(), min_points) - 1);
  for (std::size_t point = 0; point < points.size(); ++point) {
    for (std::size_t other = 0, i = 0; other < points.size(); ++other)
      if (other != point) distances[i++] = points.between(point, other);
    // Puts the wanted distance in its place without sorting the rest; the list is filled anew for
    // the next point.
    std::nth_element(distances.begin(), distances.begin() + wanted, distances.end());
    nearest.push_back(distances[static_cast<std::size_t>(wanted)]);
  }
  std::sort(nearest.begin(), nearest.end());
  return knee(nearest);
}

}  // namespace

float cosine_distance(std::span<const float> a, std::span<const float> b) {
  return distance(a, length(a), b, length(b));
}

Clusters find_clusters(const std::vector<std::vector<float>>& vectors,
                       const ClusterSettings& settings) {
  const std::size_t min_points = settings.min_points ? settings.min_points : 2;
  const float max_radius =
      std::isfinite(settings.max_radius) && settings.max_radius > 0 ? settings.max_radius : 0.15f;
  if (vectors.size() < std::max<std::size_t>(min_points, 2)) return {};

  const Points points(vectors);
  // The cap matters for scattered vectors: a suggested 0.3 with a maximum of 0.15 gives 0.15.
  Clusters found{.radius = std::min(suggested_radius(points, min_points), max_radius)};
  enum class State { unseen, alone, grouped };
  std::vector<State> states(points.size(), State::unseen);
  for (std::size_t first = 0; first < points.size(); ++first) {
    if (states[first] != State::unseen) continue;
    const std::vector<std::size_t> neighbours = points.near(first, found.radius);
    if (neighbours.size() < min_points) {
      // Not final: a group found later may still take this point in at its edge.
      states[first] = State::alone;
      continue;
    }
    std::vector<std::size_t>& group = found.groups.emplace_back();
    const auto join = [&](std::size_t point) {
      states[point] = State::grouped;
      group.push_back(point);
    };
    // Joined before its neighbours, so it stands first in the group and is skipped when it turns
    // up in the queue.
    join(first);
    std::deque<std::size_t> next(neighbours.begin(), neighbours.end());
    for (; !next.empty(); next.pop_front()) {
      const std::size_t point = next.front();
      // A point can be queued several times, or belong to an earlier group, where it stays. A
      // group can therefore end up smaller than min_points.
      if (states[point] == State::grouped) continue;
      // A point marked alone was already found to have too few neighbours, so it joins without a
      // second search.
      const bool may_lead_on = states[point] == State::unseen;
      join(point);
      if (!may_lead_on) continue;
      const std::vector<std::size_t> further = points.near(point, found.radius);
      // The point is in the group but at its edge: going on from here would link groups through
      // thinly filled space.
      if (further.size() < min_points) continue;
      for (const std::size_t other : further)
        if (states[other] != State::grouped) next.push_back(other);
    }
  }
  return found;
}

}  // namespace orvane::knowledge
