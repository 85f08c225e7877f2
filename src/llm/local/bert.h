// The encoder "BERT": what each token of a text means where it stands.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/json.h"
#include "llm/local/matrix.h"

namespace orvane::local {

class Bert {
 public:
  // `config` is the content of the model's config.json. Throws where it and the weights do not make
  // such an encoder.
  Bert(const json::Value& config, const Weights& weights);

  std::size_t columns() const { return words_.columns(); }
  std::size_t most_tokens() const { return places_.count(); }
  // A row for each token.
  Rows operator()(std::span<const std::uint32_t> tokens) const;

 private:
  struct Layer {
    Linear query_key_value;
    Linear attention_out;
    Norm attention_norm;
    Linear widen;
    Linear narrow;
    Norm norm;
  };
  static Layer layer(const json::Value& config, const Weights& weights, std::size_t index);

  std::size_t heads_;
  std::size_t inner_columns_;
  WordTable words_;
  Rows places_;
  Norm norm_;
  std::vector<Layer> layers_;
};

}  // namespace orvane::local
