// Reads and writes through the store, alone and from many threads.
#include <benchmark/benchmark.h>

#include "base/test_directory.h"
#include "store/store.h"

namespace orvane {
namespace {

// The members are built in the order they are declared and destroyed in reverse, so the directory
// exists before the store opens in it and outlasts the store.
struct Fixture {
  TestDirectory directory;
  Store store{directory.path()};
  Uuid workspace = Uuid::generate();

  Fixture() {
    store.write("workspace", [&](db::Connection& db) {
      db.run("INSERT INTO workspaces (id, name, created_at) VALUES (?1, 'default', 0)", workspace);
    });
  }
  // A static local is built once even when eight threads arrive together, so every run shares one
  // store and one row.
  static Fixture& instance() {
    static Fixture fixture;
    return fixture;
  }
};

void read(benchmark::State& state) {
  Fixture& fixture = Fixture::instance();
  for (auto _ : state) {
    benchmark::DoNotOptimize(fixture.store.read([&](db::Connection& db) {
      return db.one<std::string>("SELECT name FROM workspaces WHERE id = ?1", fixture.workspace);
    }));
  }
  state.SetItemsProcessed(state.iterations());
}
// Rates come from wall-clock time, because a thread that waits in the store uses little processor
// time.
BENCHMARK(read)->Threads(1)->Threads(8)->UseRealTime();

void write(benchmark::State& state) {
  Fixture& fixture = Fixture::instance();
  for (auto _ : state) {
    fixture.store.write("bench", [&](db::Connection& db) {
      // The row's value grows with each write, so no update leaves it as it was.
      db.run("UPDATE workspaces SET created_at = created_at + 1 WHERE id = ?1", fixture.workspace);
    });
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(write)->Threads(1)->Threads(8)->Threads(64)->UseRealTime();

}  // namespace
}  // namespace orvane
