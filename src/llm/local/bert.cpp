/*
 * Builds a BERT encoder from its configuration and weights, and runs tokens through it. The rows
 * of the words get their places added and are normalized; each layer then adds the outcome of
 * attention and of a widened inner step to them, normalizing after each addition. Running changes
 * nothing in the model, as all working tables belong to the call.
 */
#include "llm/local/bert.h"

#include <fmt/format.h>
#include <stdexcept>
#include <string>

#include "llm/local/attention.h"
#include "llm/local/model_config.h"

namespace orvane::local {
namespace {

// The place of a token and the kind of its text are two tables. Here all texts are of the first
// kind.
Rows places(const Weights& weights, std::size_t most_tokens, std::size_t kinds,
            std::size_t columns) {
  const auto places = weights.copy("embeddings.position_embeddings.weight", {most_tokens, columns});
  // The table has a row for each kind, but only its first `columns` numbers are read below, which
  // are kind 0. Adding them here once spares each run a second addition.
  const auto kind = weights.copy("embeddings.token_type_embeddings.weight", {kinds, columns});
  Rows rows(most_tokens, columns);
  for (std::size_t row = 0; row < most_tokens; ++row)
    for (std::size_t i = 0; i < columns; ++i)
      rows.row(row)[i] = places[row * columns + i] + kind[i];
  return rows;
}

}  // namespace

Bert::Layer Bert::layer(const json::Value& config, const Weights& weights, std::size_t index) {
  const std::string name = fmt::format("encoder.layer.{}.", index);
  const std::size_t hidden = size_in(config, "hidden_size");
  const std::size_t inner = size_in(config, "intermediate_size");
  const float epsilon = number_in(config, "layer_norm_eps");
  const std::string self = name + "attention.self.";
  // Query, key and value are joined into one product in this order; `attend` finds the key
  // `hidden` numbers and the value 2 · `hidden` numbers after the query.
  return {
      .query_key_value = {weights, {self + "query", self + "key", self + "value"}, hidden, hidden},
      .attention_out = {weights, {name + "attention.output.dense"}, hidden, hidden},
      .attention_norm = {weights, name + "attention.output.LayerNorm", hidden, epsilon},
      .widen = {weights, {name + "intermediate.dense"}, inner, hidden},
      .narrow = {weights, {name + "output.dense"}, hidden, inner},
      .norm = {weights, name + "output.LayerNorm", hidden, epsilon},
  };
}

// `columns()` asks `words_`, so `words_` has to be declared before `places_` and `norm_`, which
// use it here.
Bert::Bert(const json::Value& config, const Weights& weights)
    : heads_(size_in(config, "num_attention_heads")),
      inner_columns_(size_in(config, "intermediate_size")),
      words_(weights, "embeddings.word_embeddings.weight", size_in(config, "vocab_size"),
             size_in(config, "hidden_size")),
      places_(places(weights, size_in(config, "max_position_embeddings"),
                     size_in(config, "type_vocab_size"), columns())),
      norm_(weights, "embeddings.LayerNorm", columns(), number_in(config, "layer_norm_eps")) {
  check_heads(config);
  // The layers apply `gelu` whatever the configuration says, so a model made with another function
  // would quietly give wrong numbers.
  if (json::text_of(config, "hidden_act") != "gelu")
    throw std::runtime_error("`hidden_act` is not \"gelu\"");
  const std::size_t layers = size_in(config, "num_hidden_layers");
  for (std::size_t index = 0; index < layers; ++index)
    layers_.push_back(layer(config, weights, index));
}

Rows Bert::operator()(std::span<const std::uint32_t> tokens) const {
  // There is no place beyond `most_tokens()`, and the addition below would read past the end of
  // the table.
  if (tokens.size() > most_tokens()) throw std::runtime_error("the text has too many tokens");
  Rows rows = words_(tokens);
  // Both tables have equally long rows, so one pass over all numbers adds place i to token i.
  arithmetic().add(rows.row(0), places_.row(0), rows.size());
  norm_(rows);

  // These tables are made once and overwritten by each layer.
  Rows query_key_value(rows.count(), 3 * columns());
  Rows inner(rows.count(), inner_columns_);
  Rows attended(rows.count(), columns());
  Rows change(rows.count(), columns());
  for (const Layer& layer : layers_) {
    layer.query_key_value(rows, query_key_value);
    attend(query_key_value, heads_, everywhere, attended);
    layer.attention_out(attended, change);
    // `rows` still holds what went into the layer, since attention wrote to tables of its own. The
    // sum must come before the norm.
    add(rows, change);
    layer.attention_norm(rows);
    layer.widen(rows, inner);
    arithmetic().gelu(inner.row(0), inner.size());
    // `change` can be used again, because what attention left in it is already part of `rows`.
    layer.narrow(inner, change);
    add(rows, change);
    layer.norm(rows);
  }
  return rows;
}

}  // namespace orvane::local
