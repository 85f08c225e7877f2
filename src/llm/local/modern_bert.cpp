/*
 * Runs tokens through the ModernBERT encoder and returns a row for each. Word rows are normalised,
 * then each layer adds two changes to them: one from attention, whose queries and keys are first
 * turned by their place, and one from a gated pair of linear layers. Construction reads all sizes
 * from the config and the weights by their names in the file. Running changes no member; the
 * tables it works in are local.
 */
#include "llm/local/modern_bert.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <string>
#include <utility>

#include "llm/local/attention.h"
#include "llm/local/model_config.h"

namespace orvane::local {
namespace {

// Turns each pair of numbers of every query and key, half a head apart, by an angle that grows with
// the token's place: slowly for the last pairs, by `theta`.
void turn(Rows& query_key_value, std::size_t heads, float theta) {
  // A row holds all queries, then all keys, then all values, each `hidden` wide. With 768 columns
  // and 12 heads, `half` is 32.
  const std::size_t hidden = query_key_value.columns() / 3;
  const std::size_t half = hidden / heads / 2;
  std::vector<float> cosines(half), sines(half);
  for (std::size_t token = 0; token < query_key_value.count(); ++token) {
    for (std::size_t i = 0; i < half; ++i) {
      // The first pair has speed 1. With `theta` 10000 and `half` 32, pair 16 has 1/100. Token 0
      // has angle 0 and stays as it is.
      const float speed = 1 / std::pow(theta, static_cast<float>(i) / static_cast<float>(half));
      const float angle = static_cast<float>(token) * speed;
      cosines[i] = std::cos(angle);
      sines[i] = std::sin(angle);
    }
    float* part = query_key_value.row(token);
    // Twice the heads covers queries and keys, the first two thirds of the row; the values behind
    // them must not be turned.
    for (std::size_t head = 0; head < 2 * heads; ++head, part += 2 * half)
      for (std::size_t i = 0; i < half; ++i) {
        // Both are read before either is written, as each result needs both old numbers.
        const float a = part[i], b = part[i + half];
        part[i] = a * cosines[i] - b * sines[i];
        part[i + half] = b * cosines[i] + a * sines[i];
      }
  }
}

}  // namespace

ModernBert::Layer ModernBert::layer(const json::Value& config, const Weights& weights,
                                    std::size_t index) {
  const std::string name = fmt::format("model.layers.{}.", index);
  const std::size_t hidden = size_in(config, "hidden_size");
  const std::size_t inner = size_in(config, "intermediate_size");
  const float epsilon = number_in(config, "layer_norm_eps");
  // With 3 here, layers 0, 3 and 6 look everywhere and use the global theta. The others use the
  // local one, and a `local_attention` of 128 gives them a reach of 64.
  const bool is_global = index % size_in(config, "global_attn_every_n_layers") == 0;
  std::optional<Norm> attention_norm;
  // Layer 0 gets rows that `norm_` has just normalised, so no such weights are read for it.
  if (index > 0) attention_norm.emplace(weights, name + "attn_norm", hidden, epsilon);
  return {
      .attention_norm = std::move(attention_norm),
      .query_key_value = {weights, {name + "attn.Wqkv"}, 3 * hidden, hidden},
      .attention_out = {weights, {name + "attn.Wo"}, hidden, hidden},
      .inner_norm = {weights, name + "mlp_norm", hidden, epsilon},
      .widen = {weights, {name + "mlp.Wi"}, 2 * inner, hidden},
      .narrow = {weights, {name + "mlp.Wo"}, hidden, inner},
      .reach = is_global ? everywhere : size_in(config, "local_attention") / 2,
      .theta = number_in(config, is_global ? "global_rope_theta" : "local_rope_theta"),
  };
}

// `columns()` asks `words_`, which must therefore be declared before both norms.
ModernBert::ModernBert(const json::Value& config, const Weights& weights)
    : heads_(size_in(config, "num_attention_heads")),
      inner_columns_(size_in(config, "intermediate_size")),
      words_(weights, "model.embeddings.tok_embeddings.weight", size_in(config, "vocab_size"),
             size_in(config, "hidden_size")),
      norm_(weights, "model.embeddings.norm", columns(), number_in(config, "layer_norm_eps")),
      last_norm_(weights, "model.final_norm", columns(), number_in(config, "layer_norm_eps")) {
  // Before any layer is built, since `turn` divides the columns among the heads and relies on
  // nothing being left over.
  check_heads(config);
  const std::size_t layers = size_in(config, "num_hidden_layers");
  for (std::size_t index = 0; index < layers; ++index)
    layers_.push_back(layer(config, weights, index));
}

Rows ModernBert::operator()(std::span<const std::uint32_t> tokens) const {
  Rows rows = words_(tokens);
  norm_(rows);

  // These tables are made once and overwritten by every layer, which saves allocating them anew
  // each time.
  Rows normal(rows.count(), columns());
  Rows query_key_value(rows.count(), 3 * columns());
  Rows wide(rows.count(), 2 * inner_columns_);
  Rows inner(rows.count(), inner_columns_);
  Rows attended(rows.count(), columns());
  Rows change(rows.count(), columns());
  for (const Layer& layer : layers_) {
    // Goes into a table of its own: `rows` must stay as it was, because the change is added to it
    // below.
    if (layer.attention_norm) (*layer.attention_norm)(rows, normal);
    layer.query_key_value(layer.attention_norm ? normal : rows, query_key_value);
    turn(query_key_value, heads_, layer.theta);
    attend(query_key_value, heads_, layer.reach, attended);
    layer.attention_out(attended, change);
    add(rows, change);

    layer.inner_norm(rows, normal);
    layer.widen(normal, wide);
    // The first half of the columns says how much of the second one goes on.
    for (std::size_t row = 0; row < rows.count(); ++row) {
      float* out = inner.row(row);
      const float* from = wide.row(row);
      std::copy_n(from, inner_columns_, out);
      // The stride takes in the padding. Only the first half goes through GELU; the second is
      // multiplied in as it is.
      arithmetic().gelu(out, inner.stride());
      for (std::size_t i = 0; i < inner_columns_; ++i) out[i] *= from[inner_columns_ + i];
    }
    layer.narrow(inner, change);
    add(rows, change);
  }
  last_norm_(rows);
  return rows;
}

}  // namespace orvane::local
