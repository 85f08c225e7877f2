// How long a text takes in the model that ORVANE_TEST_MODELS has in all-MiniLM-L6-v2.
#include <benchmark/benchmark.h>
#include <cstdlib>

#include "llm/local/bert.h"
#include "llm/local/model_files.h"

namespace {

void embed_tokens(benchmark::State& state) {
  const char* models = std::getenv("ORVANE_TEST_MODELS");
  if (!models) return state.SkipWithError("ORVANE_TEST_MODELS names no directory with real models");
  const auto directory = std::filesystem::path(models) / "all-MiniLM-L6-v2";
  // Weights and configuration are read once, before the loop, so the time is that of the model
  // alone.
  const auto weights = orvane::local::read_weights(directory);
  const orvane::local::Bert model(orvane::local::read_config(directory), weights);
  std::vector<orvane::local::Token> tokens(static_cast<std::size_t>(state.range(0)));
  // Spreads the tokens over the vocabulary. The last of 512 is 1000 + 511 * 37 = 19,907, still
  // within the 30,522 entries that this model knows.
  for (std::size_t i = 0; i < tokens.size(); ++i) tokens[i] = static_cast<unsigned>(1000 + i * 37);
  for (auto _ : state) benchmark::DoNotOptimize(model(tokens));
}
BENCHMARK(embed_tokens)->Arg(10)->Arg(128)->Arg(512)->Unit(benchmark::kMillisecond);

}  // namespace
