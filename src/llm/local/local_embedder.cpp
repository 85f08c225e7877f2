/*
 * Turns texts into vectors of length 1. Each text gets the prefix for its role, is cut to a byte
 * limit, becomes tokens and runs through the model; the rows that come out are pooled into one
 * vector. The model is built from `weights_`, so the order of the members matters: weights come
 * before the model and outlive it.
 */
#include "llm/local/local_embedder.h"

#include <cmath>
#include <stdexcept>
#include <utility>

#include "base/error.h"
#include "base/text.h"
#include "llm/local/model_files.h"

namespace orvane {
namespace {

constexpr std::size_t most_bytes = 6144;
constexpr std::size_t most_tokens = 512;

}  // namespace

LocalEmbedder::LocalEmbedder(const std::filesystem::path& directory, EmbeddingForm form)
    : form_(std::move(form)),
      tokenizer_(local::read_tokenizer(directory)),
      weights_(local::read_weights(directory)),
      model_(in_context("building BERT model",
                        [&] { return local::Bert(local::read_config(directory), weights_); })) {
  weights_.let_go();
}

std::vector<std::vector<float>> LocalEmbedder::embed(const std::vector<std::string>& texts,
                                                     bool is_query, std::stop_token stop) const {
  const std::string& prefix = is_query ? form_.query_prefix : form_.document_prefix;
  std::vector<std::vector<float>> vectors;
  for (const std::string& text : texts) {
    // The result is then shorter than `texts`, but vector i still belongs to text i.
    if (stop.stop_requested()) break;
    // The prefix goes on before the cut, so its bytes count towards the limit.
    vectors.push_back(embed_one(text::shortened(prefix + text, most_bytes)));
  }
  return vectors;
}

std::vector<float> LocalEmbedder::embed_one(const std::string& text) const {
  const auto tokens = tokenizer_(text, std::min(most_tokens, model_.most_tokens()));
  if (tokens.empty()) throw std::runtime_error("empty tokenization");
  const local::Rows rows = model_(tokens);
  std::vector<float> vector = form_.pooling == EmbeddingForm::Pooling::mean
                                  ? local::mean(rows)
                                  : std::vector(rows.row(0), rows.row(0) + rows.columns());
  float squares = 0;
  for (const float number : vector) squares += number * number;
  const float length = std::sqrt(squares);
  // Negated so that NaN fails too; squares that overflow to infinity are caught by the second
  // test.
  if (!(length > 0) || !std::isfinite(length))
    throw std::runtime_error("degenerate embedding norm");
  for (float& number : vector) number /= length;
  return vector;
}

}  // namespace orvane
