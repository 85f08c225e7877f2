// Writes of pages into projects of several sizes.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <map>

#include "base/test_directory.h"
#include "store/pages/pages.h"
#include "store/projects/projects.h"
#include "store/projects/workspaces.h"
#include "store/store.h"

namespace orvane {
namespace {

// A store with one project and so many pages.
struct Wiki {
  TestDirectory directory;
  Store store{directory.path()};
  Scope scope;
  // Also the number of the next page. It never goes back, so paths do not repeat and a write
  // always creates pages.
  int written = 0;

  // The project has to exist before the first page, as next_page copies the scope. The pages then
  // go in by at most 1,000 at a time; write moves written forward, which ends the loop.
  explicit Wiki(int size) {
    store.write("project", [&](db::Connection& db) {
      scope.workspace = workspaces::get_or_create(db, "default");
      scope.project = projects::create(db, scope.workspace, {.name = "bench"}, AccessMode::open);
    });
    while (written < size) write(std::min(size - written, 1000));
  }
  // Later runs of the same size get the same wiki, with the pages that earlier ones added.
  static Wiki& of_size(int size) {
    static std::map<int, Wiki> wikis;
    return wikis.try_emplace(size, size).first->second;
  }

  // 2 KB of text, three names and three links, one of them to a page that does not exist yet.
  pages::NewPage next_page() {
    // Page 10 links to pages 5, 3 and 15, and the last of these is yet to come. Its text runs from
    // Word70 to Word109, so it shares 33 of its 40 numbered words with page 11. One tag is common
    // to all pages, one returns every 1,000 pages, and one is its own.
    const int number = written++;
    std::string body;
    for (int i = 0; i < 40; ++i)
      body += fmt::format("Word{} follows the one before, as text does. ", number * 7 + i);
    return {.scope = scope,
            .path = fmt::format("notes/page-{}.md", number),
            .title = fmt::format("Page {}", number),
            .body = std::move(body),
            .frontmatter = {{"tags",
                             {"bench", fmt::format("tag {}", number % 1000),
                              fmt::format("t{}", number)}}},
            .links = {{fmt::format("notes/page-{}.md", number / 2)},
                      {fmt::format("notes/page-{}.md", number / 3)},
                      {fmt::format("notes/page-{}.md", number + 5)}}};
  }
  // The pages are made before the store is asked to write, so making them does not lengthen the
  // write itself, though it does count in the measured time.
  void write(int count) {
    std::vector<pages::GuardedPage> batch;
    while (count-- > 0) batch.push_back({next_page()});
    store.write("bench", [&](db::Connection& db) { pages::write_all(db, batch); });
  }
};

// The wiki grows while it is measured, so the size in the name is where it began. The rate counts
// pages, which makes batches of 1 and of 100 comparable.
void create_pages(benchmark::State& state) {
  Wiki& wiki = Wiki::of_size(static_cast<int>(state.range(0)));
  const int batch = static_cast<int>(state.range(1));
  for (auto _ : state) wiki.write(batch);
  state.SetItemsProcessed(state.iterations() * batch);
}
BENCHMARK(create_pages)
    ->ArgNames({"pages", "batch"})
    ->ArgsProduct({{100, 10'000, 100'000}, {1, 100}})
    ->UseRealTime()
    ->MinTime(1);

}  // namespace
}  // namespace orvane
