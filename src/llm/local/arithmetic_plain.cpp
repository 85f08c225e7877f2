// For every processor: what each one of its family has.
#include <cstddef>

namespace {
constexpr int lanes = 4;
constexpr std::size_t tile_rows = 6;
}  // namespace
#include "llm/local/arithmetic_kernels.h"

namespace orvane::local {

const Arithmetic* plain_arithmetic() {
  static constexpr Arithmetic version{"plain", panel_columns, multiply, add,
                                      gelu,    softmax,       normalize};
  return &version;
}

}  // namespace orvane::local
