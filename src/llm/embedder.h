// Vectors of texts, from a service or from this machine: texts that mean the same point the same
// way.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane::llm {

// What has to be equal for two vectors to be comparable. Vectors are stored with it, and looked for
// by it: whoever writes, searches, fills in or clears up takes it from the same embedder.
struct VectorSpace {
  std::string provider;
  std::string model;  // marked where a text of the user's stands before every page
  std::uint32_t dimension = 0;

  bool operator==(const VectorSpace&) const = default;
};

struct EmbeddingCall {
  // Somebody waits and can do without: one attempt, and none at all when everything is busy.
  bool is_awaited = false;
  std::stop_token stop{};
};

class Embedder {
 public:
  explicit Embedder(VectorSpace space) : space_(std::move(space)) {}
  virtual ~Embedder() = default;

  const VectorSpace& space() const { return space_; }

  enum class Side { query, document };
  // A vector of length 1. Of a long text only the beginning counts. Throws an LlmError, or Stopped.
  // Any number of threads may call it at once.
  virtual std::vector<float> embed(std::string_view text, Side side, const EmbeddingCall& call) = 0;

 private:
  const VectorSpace space_;
};

}  // namespace orvane::llm
