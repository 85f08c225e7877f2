// Vectors of texts, made on this machine: texts that mean the same point the same way.
#pragma once

#include <filesystem>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "llm/local/bert.h"
#include "llm/local/tokenizer.h"

namespace orvane {

// What the files of a model don't say of it.
struct EmbeddingForm {
  // What of the tokens' vectors becomes that of the text.
  enum class Pooling { mean, first_token } pooling = Pooling::mean;
  // Written before what people ask, and before what is searched.
  std::string query_prefix;
  std::string document_prefix;
};

// May be used by several threads at once; each text takes one of them.
class LocalEmbedder {
 public:
  // The directory holds config.json, tokenizer.json and model.safetensors. Reading them takes a
  // moment and throws where they don't make a model; the last one must stay as it is until the
  // embedder is gone.
  explicit LocalEmbedder(const std::filesystem::path& directory, EmbeddingForm form = {});

  std::size_t dimension() const { return model_.columns(); }

  // For each text a vector of length 1. After a stop request the texts that are left have none. Of
  // long texts only the beginning counts: 6144 bytes, and as many tokens as the model takes.
  std::vector<std::vector<float>> embed(const std::vector<std::string>& texts, bool is_query,
                                        std::stop_token stop = {}) const;

 private:
  std::vector<float> embed_one(const std::string& text) const;

  EmbeddingForm form_;
  local::Tokenizer tokenizer_;
  local::Weights weights_;
  local::Bert model_;
};

}  // namespace orvane
