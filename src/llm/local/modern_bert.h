// The encoder "ModernBERT": places are told by turning queries and keys, and most layers look only
// at tokens nearby.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/json.h"
#include "llm/local/matrix.h"

namespace orvane::local {

class ModernBert {
 public:
  // As for `Bert`. It takes texts of any length.
  ModernBert(const json::Value& config, const Weights& weights);

  std::size_t columns() const { return words_.columns(); }
  Rows operator()(std::span<const std::uint32_t> tokens) const;

 private:
  struct Layer {
    std::optional<Norm> attention_norm;  // the first layer has none
    Linear query_key_value;
    Linear attention_out;
    Norm inner_norm;
    Linear widen;
    Linear narrow;
    std::size_t reach;
    float theta;
  };
  static Layer layer(const json::Value& config, const Weights& weights, std::size_t index);

  std::size_t heads_;
  std::size_t inner_columns_;
  WordTable words_;
  Norm norm_;
  std::vector<Layer> layers_;
  Norm last_norm_;
};

}  // namespace orvane::local
