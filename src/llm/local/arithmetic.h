// The arithmetic in which a model spends its time, in one version for each width of the processor's
// registers. Measured against a library for it: 35 MB that would bring nothing.
#pragma once

#include <cstddef>

namespace orvane::local {

// out = left · right + start, where `right` is cut into panels of `Arithmetic::panel_columns`
// columns. A panel holds its columns row by row; `pack` makes them. Whole panels are written: rows
// of `out` are that much longer where the columns don't fill the last one.
struct Product {
  const float* left;
  std::size_t left_stride;
  std::size_t rows;
  const float* panels;
  std::size_t panel_stride;
  std::size_t panel_count;
  std::size_t depth;
  const float* start;  // one number for each column, or null
  float* out;
  std::size_t out_stride;
};

struct Arithmetic {
  const char* name;
  std::size_t panel_columns;
  void (*multiply)(const Product& product);
  // Adds each of `what` to its place. The count is a multiple of `row_step`, here and in `gelu`.
  void (*add)(float* to, const float* what, std::size_t count);
  // x · Φ(x) for each value, with the true Φ.
  void (*gelu)(float* values, std::size_t count);
  // The row becomes shares of 1, by e to the power of `scale` times each value. Writes up to the
  // next multiple of `row_step`.
  void (*softmax)(float* row, std::size_t count, float scale);
  // `out` is the row moved to a mean of 0 and a deviation of 1, times `weight`, plus `bias` (or
  // null).
  void (*normalize)(const float* row, float* out, std::size_t count, float epsilon,
                    const float* weight, const float* bias);
};

// Rows of numbers lie in multiples of this many, so that every version may read and write whole
// registers.
constexpr std::size_t row_step = 32;
constexpr std::size_t row_length(std::size_t columns) {
  return (columns + row_step - 1) / row_step * row_step;
}

// The widest version that this machine has.
const Arithmetic& arithmetic();

// Null where the program was built without it, or the machine cannot run it.
const Arithmetic* plain_arithmetic();
const Arithmetic* avx2_arithmetic();
const Arithmetic* avx512_arithmetic();

}  // namespace orvane::local
