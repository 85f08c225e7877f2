// Writes of pages with their files and their history, and the first look through the files of a
// wiki.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <fstream>
#include <map>

#include "wiki/reconciliation.h"
#include "wiki/test_wiki.h"

namespace orvane {
namespace {

// A hundred pages share a directory: 12345 gives notes/123/page-12345.md.
std::string path_of(std::int64_t number) {
  return fmt::format("notes/{}/page-{}.md", number / 100, number);
}
std::string text_of(std::int64_t number) {
  std::string text = fmt::format("# Page {}\n\nSee [[{}]].\n", number, path_of(number / 2));
  for (int i = 0; i < 40; ++i) text += fmt::format("Word{} follows, as text does. ", number + i);
  return text;
}

// As somebody copies them there, without the flushes that the wiki's own writes make.
void copy_pages(const TestWiki& wiki, std::int64_t count) {
  for (std::int64_t i = 0; i < count; ++i) {
    const std::filesystem::path file = wiki.file(path_of(i));
    // path_of moves to a new directory at each multiple of 100, so it is made just before its
    // first page is written.
    if (i % 100 == 0) std::filesystem::create_directories(file.parent_path());
    std::ofstream(file) << text_of(i);
  }
}

TestWiki& wiki_of_size(std::int64_t size) {
  static std::map<std::int64_t, TestWiki> wikis;
  // A wiki is built at the first request for its size and then shared by later benchmarks of that
  // size, with whatever they wrote. References into a std::map stay valid as others are added.
  const auto [wiki, is_new] = wikis.try_emplace(size);
  if (is_new) {
    copy_pages(wiki->second, size);
    wiki::Reconciliation(wiki->second.wiki, false).run();
    wiki->second.wiki.history().commit("all");
  }
  return wiki->second;
}

void write_pages(benchmark::State& state) {
  TestWiki& wiki = wiki_of_size(state.range(0));
  const std::int64_t batch = state.range(1);
  // The count goes on across runs, and the negated number never matches a copied page's, so each
  // write brings a body that its page did not have.
  static std::int64_t changes = 0;
  // Runs without commits leave changes behind in the shared wiki. Committing them before the clock
  // starts keeps them out of the first timed commit.
  wiki.wiki.history().commit("what others left");
  for (auto _ : state) {
    std::vector<GuardedWrite> pages;
    for (std::int64_t i = 0; i < batch; ++i) {
      ++changes;
      // 7919 is prime and shares no factor with the sizes used, so writes visit every page before
      // one comes round again. With 100 pages the first three go to 19, 38 and 57, and a batch of
      // 50 never names a page twice.
      pages.push_back({{.scope = wiki.project,
                        .path = path_of(changes * 7919 % state.range(0)),
                        .body = text_of(-changes)}});
    }
    wiki.wiki.write_all(std::move(pages), {});
    if (state.range(2)) wiki.wiki.history().commit("bench");
  }
  state.SetItemsProcessed(state.iterations() * batch);
}
BENCHMARK(write_pages)
    ->ArgNames({"pages", "batch", "commits"})
    ->ArgsProduct({{100, 10'000, 100'000}, {1, 50}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

double resident_megabytes() {
  std::int64_t pages = 0;
  // The second number is the resident size, so the first is read into the same variable and
  // overwritten. Both count memory pages, taken here as 4096 bytes each.
  std::ifstream("/proc/self/statm") >> pages >> pages;
  return static_cast<double>(pages) * 4096 / 1e6;
}

void read_all_files(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    TestWiki wiki;
    copy_pages(wiki, state.range(0));
    // Measured after the files are copied, so that the growth covers the reconciliation and not
    // the preparation.
    const double before = resident_megabytes();
    state.ResumeTiming();
    wiki::Reconciliation(wiki.wiki, false).run();
    state.PauseTiming();
    state.counters["grown_by_MB"] = resident_megabytes() - before;
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(read_all_files)->Arg(10'000)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace orvane
