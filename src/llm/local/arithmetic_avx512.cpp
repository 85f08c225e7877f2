// For processors with AVX-512; CMakeLists.txt has the flags.
#include <cstddef>

#if defined(__AVX512F__)
namespace {
constexpr int lanes = 16;
// Twelve rows keep 24 registers of sums, and the halves of the panel take two more; AVX-512 has 32
// of them.
constexpr std::size_t tile_rows = 12;
}  // namespace
#include "llm/local/arithmetic_kernels.h"

namespace orvane::local {

const Arithmetic* avx512_arithmetic() {
  static constexpr Arithmetic version{"avx512", panel_columns, multiply, add,
                                      gelu,     softmax,       normalize};
  // Asks the machine for the same part of AVX-512 that the `#if` above asks of the compiler.
  return __builtin_cpu_supports("avx512f") ? &version : nullptr;
}

}  // namespace orvane::local

#else
#include "llm/local/arithmetic.h"

const orvane::local::Arithmetic* orvane::local::avx512_arithmetic() {
  return nullptr;
}
#endif
