/*
 * Computes attention one head at a time. The keys and values of a head are packed into panels,
 * then blocks of up to 48 queries are multiplied by the keys, turned into shares by softmax and
 * multiplied by the values. Only the panels that a block can reach take part, and `scores` and
 * `result` are reused for each block.
 */
#include "llm/local/attention.h"

#include <algorithm>
#include <cmath>

namespace orvane::local {
namespace {

// Enough rows to make use of a panel in the first cache, few enough for their scores to stay in the
// second.
constexpr std::size_t rows_at_once = 48;
// Finite, so that softmax can still subtract from it; its exponential stops at e^-87, which leaves
// a share of next to nothing.
constexpr float never = -1e30f;

}  // namespace

void attend(const Rows& input, std::size_t heads, std::size_t reach, Rows& out) {
  const Arithmetic& math = arithmetic();
  const std::size_t tokens = input.count();
  const std::size_t hidden = out.columns();
  const std::size_t width = hidden / heads;
  // Handed to softmax, which scales as it goes: a width of 64 gives 0.125.
  const float scale = 1 / std::sqrt(static_cast<float>(width));
  Panels keys(tokens, width);
  Panels values(width, tokens);
  Rows scores(rows_at_once, tokens);
  Rows result(rows_at_once, width);

  for (std::size_t head = 0; head < heads; ++head) {
    const float* query = input.row(0) + head * width;
    // Each token's key becomes a column here, while below each token's value stays a row, as the
    // two products need them.
    keys.fill(0, tokens, query + hidden, input.stride(), 1);
    values.fill(0, width, query + 2 * hidden, 1, input.stride());

    for (std::size_t top = 0; top < tokens; top += rows_at_once) {
      const std::size_t rows = std::min(rows_at_once, tokens - top);
      // Taking the smaller of the two keeps the difference from wrapping below 0. With reach 10,
      // top 48 and panels of 16 columns, 38 / 16 gives panel 2, so `first` is 32.
      const std::size_t first_panel = (top - std::min(top, reach)) / math.panel_columns;
      const std::size_t first = first_panel * math.panel_columns;
      // Compares by subtraction because top + rows + reach would overflow for `everywhere`.
      const std::size_t last = tokens - top - rows > reach ? top + rows + reach : tokens;
      math.multiply({.left = query + top * input.stride(),
                     .left_stride = input.stride(),
                     .rows = rows,
                     .panels = keys.panel(first_panel),
                     .panel_stride = keys.stride(),
                     .panel_count = (last - first + math.panel_columns - 1) / math.panel_columns,
                     .depth = width,
                     .start = nullptr,
                     .out = scores.row(0),
                     .out_stride = scores.stride()});
      for (std::size_t row = 0; row < rows; ++row) {
        const std::size_t token = top + row;
        float* score = scores.row(row);
        // Column 0 stands for token `first`. For token 60, with reach 10 and `first` 32, the 18
        // scores of tokens 32 to 49 are struck out.
        if (token - first > reach) std::fill(score, score + (token - reach - first), never);
        if (last - token > reach)
          std::fill(score + (token + reach + 1 - first), score + (last - first), never);
        math.softmax(score, last - first, scale);
      }
      // The depth of this product is tokens, so skipping `first` rows within each panel lines the
      // values up with the scores.
      math.multiply({.left = scores.row(0),
                     .left_stride = scores.stride(),
                     .rows = rows,
                     .panels = values.panel(0) + first * math.panel_columns,
                     .panel_stride = values.stride(),
                     .panel_count = values.count(),
                     .depth = last - first,
                     .start = nullptr,
                     .out = result.row(0),
                     .out_stride = result.stride()});
      // Products write whole panels: a width of 24 with panels of 16 fills 32 columns, which would
      // run beyond this head's part of `out`.
      for (std::size_t row = 0; row < rows; ++row)
        std::copy_n(result.row(row), width, out.row(top + row) + head * width);
    }
  }
}

}  // namespace orvane::local
