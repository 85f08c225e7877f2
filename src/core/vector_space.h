#pragma once

#include <cstdint>
#include <string>

namespace orvane {

// What has to be equal for two vectors to be comparable. Vectors are stored with it, and looked for
// by it: whoever writes, searches, fills in or clears up takes it from the same embedder.
struct VectorSpace {
  std::string provider;
  std::string model;  // marked where a text of the user's stands before every page
  std::uint32_t dimension = 0;

  bool operator==(const VectorSpace&) const = default;
};

}  // namespace orvane
