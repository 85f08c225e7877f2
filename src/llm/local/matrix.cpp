/*
 * Holds the tables of numbers that the models calculate with and hands the heavy work to
 * `arithmetic()`. Weights are copied once into `Panels`, the layout that its multiplication reads,
 * and `Linear` then multiplies whole tables of rows with them. Rows and panels are padded with
 * zeros up to full width, and several steps run over that padding too.
 */
#include "llm/local/matrix.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>

namespace orvane::local {
namespace {

constexpr std::size_t alignment = 64;

}  // namespace

Numbers::Numbers(std::size_t size) {
  // Rounded up to whole blocks, as `aligned_alloc` wants a multiple of the alignment: 20 floats
  // are 80 bytes and become 128.
  const std::size_t bytes = (size * sizeof(float) + alignment - 1) / alignment * alignment;
  // `data()` stays null for an empty table.
  if (bytes == 0) return;
  numbers_.reset(static_cast<float*>(std::aligned_alloc(alignment, bytes)));
  if (!numbers_) throw std::bad_alloc();
  std::memset(numbers_.get(), 0, bytes);
}

// Rounds up to whole panels: 40 columns in panels of 16 make 3, and the last 8 columns of the
// third stay 0. `stride()` reads `depth_`, so that must be set before `numbers_`.
Panels::Panels(std::size_t columns, std::size_t depth)
    : count_((columns + arithmetic().panel_columns - 1) / arithmetic().panel_columns),
      depth_(depth),
      numbers_(count_ * stride()) {}

void Panels::fill(std::size_t first, std::size_t count, const float* source,
                  std::size_t column_step, std::size_t depth_step) {
  const std::size_t width = arithmetic().panel_columns;
  // Each pass fills what is left of one panel. With panels of 16, `first` = 24 and `count` = 20,
  // the first pass puts 8 columns into panel 1 from its column 8 on, the second puts 12 into panel
  // 2.
  while (count > 0) {
    float* to = numbers_.data() + first / width * stride() + first % width;
    const std::size_t columns = std::min(count, width - first % width);
    // In the order of the source: jumping about in it takes several times as long.
    if (depth_step == 1) {
      for (std::size_t column = 0; column < columns; ++column)
        for (std::size_t step = 0; step < depth_; ++step)
          to[step * width + column] = source[column * column_step + step];
    } else {
      for (std::size_t step = 0; step < depth_; ++step)
        for (std::size_t column = 0; column < columns; ++column)
          to[step * width + column] = source[column * column_step + step * depth_step];
    }
    source += columns * column_step;
    first += columns;
    count -= columns;
  }
}

Linear::Linear(const Weights& weights, const std::vector<std::string>& names, std::size_t columns,
               std::size_t depth)
    : panels_(names.size() * columns, depth), bias_(row_length(names.size() * columns)) {
  // Tensor i takes the columns from i * `columns` on, for weights and bias alike. Where a tensor
  // has no bias, the zeros that `bias_` starts with remain and add nothing.
  for (std::size_t i = 0; i < names.size(); ++i) {
    panels_.fill(i * columns, columns, weights.copy(names[i] + ".weight", {columns, depth}).data(),
                 depth, 1);
    if (weights.has(names[i] + ".bias"))
      std::ranges::copy(weights.copy(names[i] + ".bias", {columns}), bias_.begin() + i * columns);
  }
}

void Linear::operator()(const Rows& rows, Rows& out) const {
  // Sizes are not checked here: `rows` must have as many columns as the panels are deep, and `out`
  // must already have its full size.
  arithmetic().multiply({.left = rows.row(0),
                         .left_stride = rows.stride(),
                         .rows = rows.count(),
                         .panels = panels_.panel(0),
                         .panel_stride = panels_.stride(),
                         .panel_count = panels_.count(),
                         .depth = panels_.depth(),
                         .start = bias_.data(),
                         .out = out.row(0),
                         .out_stride = out.stride()});
}

Norm::Norm(const Weights& weights, const std::string& name, std::size_t columns, float epsilon)
    : weight_(weights.copy(name + ".weight", {columns})), epsilon_(epsilon) {
  if (weights.has(name + ".bias")) bias_ = weights.copy(name + ".bias", {columns});
}

// `rows` and `out` may be the same table; the overload with one argument relies on that.
void Norm::operator()(const Rows& rows, Rows& out) const {
  for (std::size_t row = 0; row < rows.count(); ++row)
    arithmetic().normalize(rows.row(row), out.row(row), rows.columns(), epsilon_, weight_.data(),
                           bias_.empty() ? nullptr : bias_.data());
}

Rows WordTable::operator()(std::span<const std::uint32_t> words) const {
  Rows rows(words.size(), columns_);
  const std::size_t length = columns_ * sizeof(float);
  for (std::size_t row = 0; row < words.size(); ++row) {
    // Checked before the copy, which would otherwise read behind the end of the table.
    if (words[row] >= words_)
      throw std::runtime_error("the tokenizer knows words that the model does not");
    // The view holds plain bytes that need not be aligned for floats, so they are copied rather
    // than read through a float pointer.
    std::memcpy(rows.row(row), bytes_.data() + words[row] * length, length);
  }
  return rows;
}

void add(Rows& to, const Rows& what) {
  // Runs over the padding as well, so both tables must have the same rows and columns.
  arithmetic().add(to.row(0), what.row(0), to.size());
}

std::vector<float> mean(const Rows& rows) {
  std::vector<float> mean(rows.columns());
  for (std::size_t row = 0; row < rows.count(); ++row)
    for (std::size_t i = 0; i < mean.size(); ++i) mean[i] += rows.row(row)[i];
  // No rows would mean 0 / 0, so callers turn away empty tokens first.
  for (float& number : mean) number /= static_cast<float>(rows.count());
  return mean;
}

}  // namespace orvane::local
