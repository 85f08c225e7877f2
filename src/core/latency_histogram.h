// How long something took, counted in buckets that monitoring systems know.
#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdint>
#include <numeric>
#include <optional>

namespace orvane {

struct LatencyHistogram {
  // In microseconds, each the longest of its bucket. One more bucket takes what is longer.
  static constexpr std::array<std::uint64_t, 13> bounds = {
      1'000,   2'500,   5'000,     10'000,    25'000,    50'000,    100'000,
      250'000, 500'000, 1'000'000, 2'500'000, 5'000'000, 10'000'000};

  std::array<std::uint64_t, bounds.size() + 1> counts{};
  std::uint64_t sum = 0;  // in microseconds

  void add(std::chrono::microseconds time) {
    const auto micros = static_cast<std::uint64_t>(std::max<std::int64_t>(time.count(), 0));
    ++counts[static_cast<std::size_t>(std::ranges::lower_bound(bounds, micros) - bounds.begin())];
    sum += micros;
  }
  std::uint64_t total() const {
    return std::accumulate(counts.begin(), counts.end(), std::uint64_t{0});
  }
  // The bound of the bucket that holds it; nothing before the first time, and above ten seconds.
  std::optional<std::uint64_t> percentile(std::uint64_t percent) const {
    const std::uint64_t target = (total() * percent + 99) / 100;
    std::uint64_t passed = 0;
    for (std::size_t i = 0; target > 0 && i < bounds.size(); ++i)
      if ((passed += counts[i]) >= target) return bounds[i];
    return std::nullopt;
  }
};

// Tells at its end how long it has lived, also where an exception ends it.
template <class Tell>
class Timer {
 public:
  explicit Timer(Tell tell) : tell_(std::move(tell)) {}
  ~Timer() {
    tell_(std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - begin_));
  }
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;

 private:
  using Clock = std::chrono::steady_clock;
  const Tell tell_;
  const Clock::time_point begin_ = Clock::now();
};

}  // namespace orvane
