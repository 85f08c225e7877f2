/*
 * Holds every version of the arithmetic that this machine can run against the plain formulas,
 * worked out in double. The inputs repeat from run to run, and the sizes are chosen to leave
 * remainders in rows, depth and registers. The list of versions is gathered when the suite is set
 * up, and each test then runs once for each of them.
 */
#include "llm/local/arithmetic.h"

#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace orvane::local {
namespace {

// Numbers between -2 and 2 without a pattern.
std::vector<float> numbers(std::size_t count) {
  std::vector<float> numbers(count);
  // The remainder lies in 0 to 1000, so the result lies in -2 to 2: i = 1 gives 912 / 250 - 2 =
  // 1.648. Calls with different counts share their beginning.
  for (std::size_t i = 0; i < count; ++i)
    numbers[i] = static_cast<float>(i * 7919 % 1001) / 250 - 2;
  return numbers;
}

// The machine runs one version; all that it could run have to agree with the formulas.
struct ArithmeticTest : testing::TestWithParam<const Arithmetic*> {
  const Arithmetic& math = *GetParam();
};

TEST_P(ArithmeticTest, MultipliesTablesOfAnySize) {
  struct Size {
    std::size_t rows, depth, panels;
  };
  // 203 rows make blocks of 96, 96 and 11, and depth 700 is cut into 234, 234 and 232, so later
  // parts must go on from the sums in `out`. 10 rows fit one tile of 12 but not one of 6.
  for (const auto [rows, depth, panels] :
       {Size{1, 1, 1}, {10, 384, 3}, {13, 300, 2}, {203, 700, 2}}) {
    const std::size_t width = math.panel_columns, columns = panels * width;
    const auto left = numbers(rows * depth), right = numbers(columns * depth),
               start = numbers(columns);
    std::vector<float> out(rows * columns);
    math.multiply({left.data(), depth, rows, right.data(), depth * width, panels, depth,
                   start.data(), out.data(), columns});
    double furthest = 0;
    for (std::size_t row = 0; row < rows; ++row)
      for (std::size_t column = 0; column < columns; ++column) {
        double sum = start[column];
        // `right` is already in panels: with 8 columns each and depth 300, column 9 is found at
        // 2400 + 8 · i + 1.
        for (std::size_t i = 0; i < depth; ++i)
          sum += double{left[row * depth + i]} *
                 right[column / width * depth * width + i * width + column % width];
        furthest = std::max(furthest, std::abs(sum - out[row * columns + column]));
      }
    EXPECT_LT(furthest, 1e-3) << rows << " rows, depth " << depth;
  }
}

TEST_P(ArithmeticTest, KnowsTheFunctionsOfModels) {
  // 45 is no multiple of 4, 8 or 16, so each version has a rest to deal with. The rows are still
  // 64 long, because `gelu` and `softmax` work on whole registers.
  constexpr std::size_t count = 45;
  const auto original = numbers(row_length(count));
  auto row = original;
  math.gelu(row.data(), row.size());
  for (std::size_t i = 0; i < count; ++i)
    EXPECT_NEAR(row[i], original[i] * 0.5 * std::erfc(-original[i] / std::sqrt(2.0)), 1e-6);

  row = original;
  math.softmax(row.data(), count, 0.5f);
  double total = 0;
  for (std::size_t i = 0; i < count; ++i) total += std::exp(original[i] * 0.5);
  for (std::size_t i = 0; i < count; ++i)
    EXPECT_NEAR(row[i], std::exp(original[i] * 0.5) / total, 1e-6);

  // One table serves for both: the first 45 numbers are the weights, the next 45 the bias.
  const auto weight = numbers(2 * count);
  math.normalize(original.data(), row.data(), count, 0.1f, weight.data(), weight.data() + count);
  double mean = 0, variance = 0;
  for (std::size_t i = 0; i < count; ++i) mean += original[i] / count;
  for (std::size_t i = 0; i < count; ++i) variance += std::pow(original[i] - mean, 2) / count;
  for (std::size_t i = 0; i < count; ++i)
    EXPECT_NEAR(row[i],
                (original[i] - mean) / std::sqrt(variance + 0.1) * weight[i] + weight[count + i],
                1e-5);
}

std::vector<const Arithmetic*> versions() {
  std::vector<const Arithmetic*> versions;
  // Versions that can't run here are null and must stay out, since the fixture dereferences its
  // parameter.
  for (const Arithmetic* version : {plain_arithmetic(), avx2_arithmetic(), avx512_arithmetic()})
    if (version) versions.push_back(version);
  return versions;
}

INSTANTIATE_TEST_SUITE_P(, ArithmeticTest, testing::ValuesIn(versions()),
                         [](const auto& test) { return std::string(test.param->name); });

}  // namespace
}  // namespace orvane::local
