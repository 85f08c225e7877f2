/*
 * Fills a buffer with random bytes from getentropy, in steps of at most 256, and throws
 * std::system_error when a step fails; 600 bytes take steps of 256, 256 and 88.
 */
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "base/digest.h"

namespace orvane::digest {

void fill_random(std::span<std::uint8_t> bytes) {
  constexpr std::size_t most = 256;  // that the system gives at once
  for (; !bytes.empty(); bytes = bytes.subspan(std::min(bytes.size(), most)))
    if (getentropy(bytes.data(), std::min(bytes.size(), most)) != 0)
      throw std::system_error(errno, std::generic_category(), "reading random bytes");
}

}  // namespace orvane::digest
