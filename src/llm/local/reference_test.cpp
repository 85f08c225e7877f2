// Holds tokens, vectors and scores against those of the libraries that such models are made with.
// The texts are those on which programs differ. The models in tests/models are small and know
// nothing; ORVANE_TEST_MODELS may name a directory with real ones.
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/json.h"
#include "base/test_data.h"
#include "base/test_directory.h"
#include "llm/local/local_embedder.h"
#include "llm/local/local_reranker.h"
#include "llm/local/model_files.h"

namespace orvane {
namespace {

using Pooling = EmbeddingForm::Pooling;

const auto small_models = test_data("models");

// A list of cases; `why` in them says what a text is there to show and appears when it fails.
json::Array expected(const std::filesystem::path& model, const char* file = "expected.json") {
  return json::parse(files::read(model / file)).as_array();
}

template <class Number>
std::vector<Number> numbers(const json::Value& list) {
  std::vector<Number> numbers;
  for (const json::Value& number : list.as_array()) numbers.push_back(number.to_number<Number>());
  return numbers;
}

// Compares whole lists of ids, so that a wrong cut at `most` shows up as well as a wrong word.
void expect_tokens(const std::filesystem::path& model, const char* file, std::size_t most = 512) {
  const local::Tokenizer tokenizer = local::read_tokenizer(model);
  for (const json::Value& text : expected(model, file))
    EXPECT_EQ(tokenizer(json::text_of(text, "text"), most), numbers<local::Token>(text.at("ids")))
        << model << ": " << json::text_of(text, "why");
}

void expect_vectors(const std::filesystem::path& model, const char* name, Pooling pooling) {
  // The prefixes stay empty, so the texts go in bare and it makes no difference that they are
  // embedded as queries.
  const LocalEmbedder embedder(model, {.pooling = pooling});
  for (const json::Value& text : expected(model)) {
    const auto vector = embedder.embed({std::string(json::text_of(text, "text"))}, true).at(0);
    const auto right = numbers<float>(text.at(name));
    // Ends this helper at a wrong size, before the loop below would read past the shorter vector.
    ASSERT_EQ(vector.size(), right.size());
    float distance = 0;
    // The largest gap in any one number is what counts, not the sum: a gap of 0.0002 in one place
    // fails however well the rest fits.
    for (std::size_t i = 0; i < right.size(); ++i)
      distance = std::max(distance, std::abs(vector[i] - right[i]));
    EXPECT_LT(distance, 1e-4) << model << ", " << name << ": " << json::text_of(text, "why");
  }
}

TEST(ReferenceTest, MakeTheTokensThatTheModelsKnow) {
  expect_tokens(small_models / "bert-wordpiece", "expected.json");
  expect_tokens(small_models / "bert-unigram", "expected.json");
  // The lower limit is the one that the ids in this file were cut at.
  expect_tokens(small_models / "modernbert-bpe", "tokens.json", 256);
}

TEST(ReferenceTest, MakeTheVectorsOfTheReference) {
  // One set of files serves both ways of pooling, since the embedder is told which to use and does
  // not read it from the config.
  for (const char* model : {"bert-wordpiece", "bert-unigram"}) {
    expect_vectors(small_models / model, "mean", Pooling::mean);
    expect_vectors(small_models / model, "cls", Pooling::first_token);
  }
}

TEST(ReferenceTest, GiveTheScoresOfTheReference) {
  const auto original = small_models / "modernbert-bpe";
  for (const char* pooling : {"cls", "mean"}) {
    // Pooling of the reranker is set in config.json, so each round gets a copy of the model with
    // only that member changed. Declared before the reranker, the directory is removed after it,
    // while the weights file must stay in place as long as the reranker lives.
    const TestDirectory model;
    for (const char* file : {"tokenizer.json", "model.safetensors"})
      std::filesystem::copy_file(original / file, model.path() / file);
    json::Value config = json::parse(files::read(original / "config.json"));
    config.as_object()["classifier_pooling"] = pooling;
    files::replace(model.path() / "config.json", json::write(config));

    const LocalReranker reranker(model.path());
    const local::Tokenizer tokenizer = local::read_tokenizer(original);
    // The cases stay with the original model; each has one score under `cls` and one under `mean`.
    for (const json::Value& pair : expected(original)) {
      const std::string query(json::text_of(pair, "query")), text(json::text_of(pair, "document"));
      // Checked apart from the score, so that a failure shows whether the tokens or the
      // calculation went wrong.
      EXPECT_EQ(tokenizer(query, text, 256), numbers<local::Token>(pair.at("ids"))) << text;
      EXPECT_NEAR(reranker.score(query, {text}).at(0), pair.at(pooling).to_number<float>(), 1e-4)
          << text;
    }
  }
}

TEST(ReferenceTest, RealOnesDoToo) {
  const char* directory = std::getenv("ORVANE_TEST_MODELS");
  // Skipped rather than failed, as the real models are not needed for the other tests.
  if (!directory) GTEST_SKIP() << "ORVANE_TEST_MODELS names no directory with real models";
  const std::filesystem::path models = directory;
  expect_tokens(models / "all-MiniLM-L6-v2", "expected.json");
  // For this model only the tokens are compared, not the vectors.
  expect_tokens(models / "multilingual-e5-small", "tokens.json");
  expect_vectors(models / "all-MiniLM-L6-v2", "mean", Pooling::mean);
}

}  // namespace
}  // namespace orvane
