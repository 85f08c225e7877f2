// Finding the project that a request names, among a thousand.
#include <benchmark/benchmark.h>

#include "base/test_directory.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/workspaces.h"
#include "store/store.h"

namespace orvane {
namespace {

// One user and a thousand projects in one workspace, half open and half restricted. The user
// created them all and is the viewer of both benchmarks.
struct Fixture {
  TestDirectory directory;
  Store store{directory.path()};
  Viewer viewer;

  Fixture() {
    store.write("projects", [&](db::Connection& db) {
      viewer.user = Uuid::generate();
      // The user has to be there before the projects that name it as their creator.
      db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'anna', 0)", viewer.user);
      const Uuid workspace = workspaces::get_or_create(db, "acme");
      // Even numbers are restricted, odd ones open. So p500, which resolve_scope_by_names asks
      // for, is a restricted project, and access to it has to be worked out for the viewer.
      for (int i = 0; i < 1000; ++i) {
        const std::string name = fmt::format("p{}", i);
        projects::create(db, workspace,
                         {.name = name,
                          .identity = {{"host/acme/" + name, IdentitySource::git_remote}},
                          .creator = viewer.user},
                         i % 2 ? AccessMode::open : AccessMode::restricted);
      }
    });
  }
};

void resolve_scope_by_names(benchmark::State& state) {
  // The library may call the function several times to find the number of iterations; being
  // static, the projects are created once for this benchmark.
  static Fixture fixture;
  for (auto _ : state) {
    benchmark::DoNotOptimize(fixture.store.read([&](db::Connection& db) {
      return scope::by_names(db, "acme", "p500", fixture.viewer, Access::read);
    }));
  }
}
BENCHMARK(resolve_scope_by_names);

void list_readable_projects(benchmark::State& state) {
  static Fixture fixture;
  // Built once, as the text does not change. The two values bound below belong to the condition of
  // access::readable, whose parameters start at 1, so their order matters. COUNT makes SQLite
  // apply that condition to the projects and hand back a single number.
  const std::string sql = "SELECT COUNT(*) FROM projects x WHERE " + access::readable("x.id", 1);
  for (auto _ : state) {
    benchmark::DoNotOptimize(fixture.store.read([&](db::Connection& db) {
      return db.value<int>(sql, fixture.viewer.is_unrestricted, fixture.viewer.user);
    }));
  }
}
BENCHMARK(list_readable_projects);

}  // namespace
}  // namespace orvane
