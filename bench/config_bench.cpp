/*
 * Times load_config on a directory that holds a configuration and a token file. The text comes
 * from default settings, apart from the half-lives and the token path, and is put together by
 * toml::Document. Both files are written and the environment is captured before the loop, which
 * then repeats the whole load.
 */
#include <benchmark/benchmark.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/toml_document.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

// About 100 lines.
std::string sample() {
  toml::Document document("");
  document.set({"decay"}, record::to_json(DecaySettings{.half_life_days = {1, 2, 3, 4}}));
  document.set({"maintenance"}, record::to_json(MaintenanceSettings()));
  document.set({"auto_improve"}, record::to_json(AutoImproveSettings()));
  document.set({"profile"}, record::to_json(ProfileSettings()));
  document.set({"dream"}, record::to_json(DreamSettings()));
  // The path is relative: load_the_configuration writes a file at the same place below the
  // directory it loads from.
  document.set({"auth", "bearer_token_file"}, "auth-tokens/default");
  return document.text();
}

void load_the_configuration(benchmark::State& state) {
  const TestDirectory directory;
  files::replace(directory.path() / "config.toml", sample());
  files::replace(directory.path() / "auth-tokens/default", "token\n");
  const ProcessEnv env = ProcessEnv::capture();
  for (auto _ : state) benchmark::DoNotOptimize(load_config(std::nullopt, directory.path(), env));
}
BENCHMARK(load_the_configuration);

}  // namespace
}  // namespace orvane::cli
