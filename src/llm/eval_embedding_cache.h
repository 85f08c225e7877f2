// For benchmarks, which index the same pages again and again: keeps the vectors of documents in
// files, so that each is paid for once. Switched on by ORVANE_EVAL_EMBEDDING_CACHE_DIR alone.
#pragma once

#include <filesystem>
#include <memory>

#include "llm/embedder.h"

namespace orvane::llm {

class EvalEmbeddingCache : public Embedder {
 public:
  EvalEmbeddingCache(std::shared_ptr<Embedder> inner, const std::filesystem::path& root);

  std::size_t good_length() const override { return inner_->good_length(); }
  bool understands(std::string_view text) const override { return inner_->understands(text); }
  std::vector<float> embed(std::string_view text, Side side, const EmbeddingCall& call) override;

 private:
  const std::shared_ptr<Embedder> inner_;
  const std::filesystem::path directory_;  // of this model's vectors
};

}  // namespace orvane::llm
