// The one text of all versions of `Arithmetic`. A source file that is compiled for some kind of
// processor says how many numbers its registers hold (`lanes`) and how many rows of a product fit
// into them
// (`tile_rows`), then includes this. Everything is private to that file: a function that another
// one shared with it could end up with instructions that the machine at hand does not have. For the
// same reason nothing of the standard library is used here.
#include <cstddef>
#include <cstdint>

#include "llm/local/arithmetic.h"

namespace orvane::local {
namespace {

using Floats = float __attribute__((vector_size(lanes * 4)));
using Integers = std::int32_t __attribute__((vector_size(lanes * 4)));
// clang hears of the alignment in a typedef only.
typedef float UnalignedFloats __attribute__((vector_size(lanes * 4), aligned(4), may_alias));

inline Floats load(const float* from) {
  return *reinterpret_cast<const UnalignedFloats*>(from);
}
inline void store(float* to, Floats values) {
  *reinterpret_cast<UnalignedFloats*>(to) = values;
}
// Less nothing, not more: the compiler knows only that to change no number.
inline Floats all(float value) {
  return value - Floats{};
}
inline float sum(Floats values) {
  float total = 0;
  for (int i = 0; i < lanes; ++i) total += values[i];
  return total;
}
constexpr std::size_t min(std::size_t a, std::size_t b) {
  return a < b ? a : b;
}

// --- Products ------------------------------------------------------------------------------------

constexpr std::size_t panel_columns = 2 * lanes;
// A part of a panel this deep stays in the first cache while all rows of a block pass by it.
constexpr std::size_t block_depth = 256;
constexpr std::size_t block_rows = 96;

struct Tile {
  const float* left;
  std::size_t left_stride;
  const float* panel;
  std::size_t depth;
  const float* start;
  float* out;
  std::size_t out_stride;
  bool goes_on;  // `out` holds the sum of what came before in depth
};

template <int rows>
void multiply_tile(const Tile& tile) {
  Floats sums[rows][2];
#pragma GCC unroll 16
  for (int row = 0; row < rows; ++row) {
    const float* start = tile.goes_on ? tile.out + row * tile.out_stride : tile.start;
    sums[row][0] = start ? load(start) : Floats{};
    sums[row][1] = start ? load(start + lanes) : Floats{};
  }
  // Three rows for each pointer: the processor reaches two of them by the stride alone.
  const float* left[(rows + 2) / 3];
#pragma GCC unroll 16
  for (int i = 0; i < (rows + 2) / 3; ++i) left[i] = tile.left + 3 * i * tile.left_stride;
  const std::size_t stride = tile.left_stride;
  const float* panel = tile.panel;
  for (std::size_t step = 0; step < tile.depth; ++step, panel += panel_columns) {
    // Where few rows use them, weights come straight from memory, and the machine itself looks
    // ahead only within a page. This halves the time of a query.
    __builtin_prefetch(panel + 1024);
    if (lanes > 8) __builtin_prefetch(panel + 1024 + lanes);
    const Floats first = load(panel), second = load(panel + lanes);
#pragma GCC unroll 16
    for (int row = 0; row < rows; ++row) {
      const Floats factor = all(left[row / 3][row % 3 * stride]);
      sums[row][0] += factor * first;
      sums[row][1] += factor * second;
    }
#pragma GCC unroll 16
    for (int i = 0; i < (rows + 2) / 3; ++i) ++left[i];
  }
#pragma GCC unroll 16
  for (int row = 0; row < rows; ++row) {
    store(tile.out + row * tile.out_stride, sums[row][0]);
    store(tile.out + row * tile.out_stride + lanes, sums[row][1]);
  }
}

template <int rows>
void multiply_rows(std::size_t count, const Tile& tile) {
  if (count == rows) return multiply_tile<rows>(tile);
  if constexpr (rows > 1) multiply_rows<rows - 1>(count, tile);
}

void multiply(const Product& product) {
  // Few rows: each weight is used once, so all of a panel is read in one go.
  const std::size_t most = product.rows <= tile_rows ? product.depth : block_depth;
  const std::size_t blocks = (product.depth + most - 1) / most;
  const std::size_t depth = (product.depth + blocks - 1) / blocks;

  for (std::size_t step = 0; step < product.depth; step += depth)
    for (std::size_t top = 0; top < product.rows; top += block_rows) {
      const std::size_t end = min(top + block_rows, product.rows);
      for (std::size_t panel = 0; panel < product.panel_count; ++panel) {
        const std::size_t column = panel * panel_columns;
        for (std::size_t row = top; row < end; row += tile_rows)
          multiply_rows<tile_rows>(
              min(tile_rows, end - row),
              {product.left + row * product.left_stride + step, product.left_stride,
               product.panels + panel * product.panel_stride + step * panel_columns,
               min(depth, product.depth - step), product.start ? product.start + column : nullptr,
               product.out + row * product.out_stride + column, product.out_stride, step > 0});
      }
    }
}

// --- Functions over rows -------------------------------------------------------------------------

void add(float* to, const float* what, std::size_t count) {
  for (std::size_t i = 0; i < count; i += lanes) store(to + i, load(to + i) + load(what + i));
}

// Within 2 units in the last place; what is below e^-87 becomes that.
Floats exponential(Floats x) {
  x = x < -87.0f ? all(-87.0f) : x;
  x = x > 88.0f ? all(88.0f) : x;
  // Adding 1.5 · 2^23 rounds to a whole number and leaves it in the lowest bits.
  const Floats shifted = x * 1.44269504f + 12582912.0f;
  const Floats whole = shifted - 12582912.0f;
  const Floats rest = x - whole * 0.693359375f + whole * 2.12194440e-4f;
  Floats series = all(1.9875691500e-4f);
  series = series * rest + 1.3981999507e-3f;
  series = series * rest + 8.3334519073e-3f;
  series = series * rest + 4.1665795894e-2f;
  series = series * rest + 1.6666665459e-1f;
  series = series * rest + 5.0000001201e-1f;
  series = series * rest * rest + rest + 1.0f;
  const Integers power = reinterpret_cast<Integers>(shifted) << 23;
  return reinterpret_cast<Floats>(reinterpret_cast<Integers>(series) + power);
}

// Φ by Abramowitz and Stegun 7.1.26, off by less than 1e-7.
void gelu(float* values, std::size_t count) {
  for (std::size_t i = 0; i < count; i += lanes) {
    const Floats x = load(values + i);
    const Floats size = (x < 0.0f ? -x : x) * 0.70710678f;
    const Floats t = 1.0f / (size * 0.3275911f + 1.0f);
    Floats series = all(1.061405429f);
    series = series * t - 1.453152027f;
    series = series * t + 1.421413741f;
    series = series * t - 0.284496736f;
    series = series * t + 0.254829592f;
    const Floats tail = series * t * exponential(-size * size) * 0.5f;
    store(values + i, x * (x < 0.0f ? tail : 1.0f - tail));
  }
}

void softmax(float* row, std::size_t count, float scale) {
  const std::size_t end = (count + lanes - 1) / lanes * lanes;
  for (std::size_t i = count; i < end; ++i) row[i] = -1e30f;
  Floats greatest = load(row);
  for (std::size_t i = lanes; i < end; i += lanes) {
    const Floats values = load(row + i);
    greatest = values > greatest ? values : greatest;
  }
  float top = greatest[0];
  for (int i = 1; i < lanes; ++i) top = greatest[i] > top ? greatest[i] : top;
  Floats total{};
  for (std::size_t i = 0; i < end; i += lanes) {
    const Floats share = exponential((load(row + i) - top) * scale);
    total += share;
    store(row + i, share);
  }
  const float factor = 1.0f / sum(total);
  for (std::size_t i = 0; i < end; i += lanes) store(row + i, load(row + i) * factor);
}

void normalize(const float* row, float* out, std::size_t count, float epsilon, const float* weight,
               const float* bias) {
  const std::size_t whole = count / lanes * lanes;
  Floats sums{};
  for (std::size_t i = 0; i < whole; i += lanes) sums += load(row + i);
  float total = sum(sums);
  for (std::size_t i = whole; i < count; ++i) total += row[i];
  const float mean = total / static_cast<float>(count);

  Floats squares{};
  for (std::size_t i = 0; i < whole; i += lanes) {
    const Floats distance = load(row + i) - mean;
    squares += distance * distance;
  }
  total = sum(squares);
  for (std::size_t i = whole; i < count; ++i) total += (row[i] - mean) * (row[i] - mean);
  const float factor = 1.0f / __builtin_sqrtf(total / static_cast<float>(count) + epsilon);

  for (std::size_t i = 0; i < whole; i += lanes) {
    const Floats value = (load(row + i) - mean) * factor * load(weight + i);
    store(out + i, bias ? value + load(bias + i) : value);
  }
  for (std::size_t i = whole; i < count; ++i)
    out[i] = (row[i] - mean) * factor * weight[i] + (bias ? bias[i] : 0.0f);
}

}  // namespace
}  // namespace orvane::local
