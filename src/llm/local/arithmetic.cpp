/*
 * Chooses the widest arithmetic available, AVX-512 before AVX2 before the plain one, once at the
 * first call.
 */
#include "llm/local/arithmetic.h"

namespace orvane::local {

const Arithmetic& arithmetic() {
  static const Arithmetic* const widest = [] {
    if (const Arithmetic* version = avx512_arithmetic()) return version;
    if (const Arithmetic* version = avx2_arithmetic()) return version;
    return plain_arithmetic();
  }();
  return *widest;
}

}  // namespace orvane::local
