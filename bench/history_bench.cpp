// A commit of one changed page, in wikis of different sizes.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <fstream>

#include "base/child_process.h"
#include "base/test_directory.h"
#include "wiki/history.h"

namespace orvane::wiki {
namespace {

// A hundred pages share a project folder, so page 250 is in project-2.
std::string page(std::int64_t number) {
  return fmt::format("workspace/project-{}/notes/page-{}.md", number / 100, number);
}

void commit_one_page(benchmark::State& state) {
  const TestDirectory directory;
  Files files(directory.path());
  for (std::int64_t i = 0; i < state.range(0); ++i) {
    // Without the flushes that the wiki's own writes make.
    const std::filesystem::path path = directory.path() / page(i);
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << "# Page " << i << "\n" << std::string(1500, 'x');
  }
  // No git init is run here, so the add below relies on the repository being there once History is
  // made.
  History history(files);
  const std::string root = directory.path();
  run_program({"git", "-C", root, "add", "--all"});
  run_program(
      {"git", "-C", root, "-c", "user.name=a", "-c", "user.email=a", "commit", "-qm", "all"});
  // Makes one commit through History before the clock runs, so that what its first call costs is
  // not counted.
  history.commit("nothing");
  std::int64_t changes = 0;
  for (auto _ : state) {
    state.PauseTiming();
    ++changes;
    // 7919 has no common factor with 100 or 10,000, so the changes go round all pages before one
    // comes again: with 100 pages, first 19, then 38. The count in the text makes sure that the
    // file differs and there is something to commit.
    files.write(page(changes * 7919 % state.range(0)), fmt::format("# Change {}", changes));
    state.ResumeTiming();
    history.commit("one");
  }
}
BENCHMARK(commit_one_page)
    ->Arg(100)
    ->Arg(10'000)

    ->Unit(benchmark::kMillisecond)
    ->Iterations(50);

}  // namespace
}  // namespace orvane::wiki
