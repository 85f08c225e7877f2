// For processors with AVX2; CMakeLists.txt has the flags.
#include <cstddef>

#if defined(__AVX2__)
namespace {
constexpr int lanes = 8;
// Six rows keep 12 registers of sums; with two for the halves of the panel and one for the factor,
// that makes 15 of the 16 there are.
constexpr std::size_t tile_rows = 6;
}  // namespace
#include "llm/local/arithmetic_kernels.h"

namespace orvane::local {

const Arithmetic* avx2_arithmetic() {
  static constexpr Arithmetic version{"avx2", panel_columns, multiply, add,
                                      gelu,   softmax,       normalize};
  // A processor with AVX2 need not have FMA, so the machine is asked for both.
  return __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") ? &version : nullptr;
}

}  // namespace orvane::local

#else
#include "llm/local/arithmetic.h"

const orvane::local::Arithmetic* orvane::local::avx2_arithmetic() {
  return nullptr;
}
#endif
