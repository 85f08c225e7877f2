/*
 * Scores how well each text answers a query. Query and text become one run of tokens, the
 * ModernBERT backbone gives a row for each token, and these rows are pooled into one. The head
 * then sends that row through a dense layer, GELU, normalisation and a classifier with a single
 * output, which a sigmoid brings between 0 and 1.
 */
#include "llm/local/local_reranker.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <stdexcept>

#include "base/error.h"
#include "llm/local/model_config.h"
#include "llm/local/model_files.h"

namespace orvane {
namespace {

constexpr std::size_t most_tokens = 1024;

std::string_view text_or(const json::Value& config, std::string_view name,
                         std::string_view absent) {
  // `absent` stands in only for a member that is missing; one that is there goes through
  // `text_of`.
  return json::find(config, name) ? json::text_of(config, name) : absent;
}

bool is_gelu_exact(const json::Value& config) {
  const std::string_view name = text_or(config, "classifier_activation", "gelu_pytorch_tanh");
  if (name == "gelu_erf") return true;
  if (name == "gelu" || name == "gelu_new" || name == "gelu_pytorch_tanh") return false;
  throw std::runtime_error(fmt::format("unsupported ModernBERT classifier_activation: {}", name));
}

bool takes_mean(const json::Value& config) {
  const std::string_view name = text_or(config, "classifier_pooling", "cls");
  // Any other name is refused when the model is loaded, so scoring has just two cases to tell
  // apart.
  if (name != "cls" && name != "mean")
    throw std::runtime_error(fmt::format("unsupported classifier_pooling: {}", name));
  return name == "mean";
}

float gelu_by_tanh(float x) {
  // For large x the tanh nears 1 and x comes back, for very negative x the result nears 0. In
  // between, x = 1 gives about 0.841.
  return 0.5f * x * (1 + std::tanh(0.79788456f * (x + 0.044715f * x * x * x)));
}

}  // namespace

// The `orvane::` is needed: the members have the names of the functions and would hide them here.
LocalReranker::Head::Head(const json::Value& config, const local::Weights& weights)
    : takes_mean(orvane::takes_mean(config)),
      is_gelu_exact(orvane::is_gelu_exact(config)),
      dense(weights, {"head.dense"}, local::size_in(config, "hidden_size"),
            local::size_in(config, "hidden_size")),
      norm(weights, "head.norm", local::size_in(config, "hidden_size"),
           local::number_in(config, "layer_norm_eps")),
      classifier(weights, {"classifier"}, 1, local::size_in(config, "hidden_size")) {}

LocalReranker::LocalReranker(const std::filesystem::path& directory)
    : LocalReranker(directory, local::read_config(directory)) {}

LocalReranker::LocalReranker(const std::filesystem::path& directory, const json::Value& config)
    : most_tokens_(std::min(most_tokens, local::size_in(config, "max_position_embeddings"))),
      tokenizer_(local::read_tokenizer(directory)),
      weights_(local::read_weights(directory)),
      model_(in_context("building ModernBERT backbone",
                        [&] { return local::ModernBert(config, weights_); })),
      head_(config, weights_) {
  // Must come last. By now the layers hold copies of their numbers, and only the word table still
  // reads from `weights_`, which therefore stays a member.
  weights_.let_go();
}

std::vector<float> LocalReranker::score(std::string_view query,
                                        const std::vector<std::string>& texts,
                                        std::stop_token stop) const {
  std::vector<float> scores;
  for (const std::string& text : texts) {
    if (stop.stop_requested()) break;
    scores.push_back(score_one(query, text));
  }
  return scores;
}

float LocalReranker::score_one(std::string_view query, std::string_view text) const {
  const auto tokens = tokenizer_(query, text, most_tokens_);
  // Both ways of pooling need at least one row: the first token's, or a count to divide by.
  if (tokens.empty()) throw std::runtime_error("empty tokenization for rerank pair");
  const local::Rows rows = model_(tokens);
  // Tables of one row, since the layers of the head take and fill `Rows`.
  local::Rows pooled(1, rows.columns()), inner(1, rows.columns()), result(1, 1);
  if (head_.takes_mean)
    std::ranges::copy(local::mean(rows), pooled.row(0));
  else
    std::copy_n(rows.row(0), rows.columns(), pooled.row(0));

  head_.dense(pooled, inner);
  if (head_.is_gelu_exact)
    local::arithmetic().gelu(inner.row(0), inner.size());
  else
    std::transform(inner.row(0), inner.row(0) + inner.size(), inner.row(0), gelu_by_tanh);
  head_.norm(inner);
  head_.classifier(inner, result);
  // An output of 0 gives 0.5. A very negative one makes the exponential infinite and the score 0,
  // so the check below is there for NaN.
  const float score = 1 / (1 + std::exp(-*result.row(0)));
  if (!std::isfinite(score)) throw std::runtime_error("local reranker produced a non-finite score");
  return score;
}

}  // namespace orvane
