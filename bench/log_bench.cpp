#include <benchmark/benchmark.h>

#include "base/log.h"
#include "base/test_directory.h"

// Run with standard error on /dev/null: each line is written there too.
namespace orvane {
namespace {

constexpr log::Target log_bench{"orvane_bench"};

void log_a_line(benchmark::State& state) {
  const TestDirectory directory;
  log::start({.directory = directory.path(), .level = "info"}, {});
  std::int64_t number = 0;
  for (auto _ : state)
    log_bench.info("page written", {{"path", "notes/plan.md"}, {"number", ++number}});
  log::stop();
}
BENCHMARK(log_a_line)->Iterations(100'000);  // fewer than the queue holds: none is dropped

void suppress_a_line(benchmark::State& state) {
  const TestDirectory directory;
  log::start({.directory = directory.path(), .level = "info"}, {});
  std::int64_t number = 0;
  for (auto _ : state)
    log_bench.debug("page written", {{"path", "notes/plan.md"}, {"number", ++number}});
  log::stop();
}
BENCHMARK(suppress_a_line);

}  // namespace
}  // namespace orvane
