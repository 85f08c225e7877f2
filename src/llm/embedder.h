// Vectors of texts, from a service or from this machine: texts that mean the same point the same
// way.
#pragma once

#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/vector_space.h"

namespace orvane::llm {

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
  // A longer text is told better by the mean of its pieces' vectors than by that of its beginning.
  virtual std::size_t good_length() const { return std::string::npos; }

  // Whether vectors of this text tell anything. Those of a script that a model hasn't learned are noise.
  virtual bool understands(std::string_view) const { return true; }

  enum class Side { query, document };
  // A vector of length 1. Of a long text only the beginning counts. Throws an LlmError, or Stopped.
  // Any number of threads may call it at once.
  virtual std::vector<float> embed(std::string_view text, Side side, const EmbeddingCall& call) = 0;

 private:
  const VectorSpace space_;
};

}  // namespace orvane::llm
