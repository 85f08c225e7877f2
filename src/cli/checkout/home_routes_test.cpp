/*
 * Checks which project a home marker's routes give to a directory, and that one bad route spoils
 * the rest. `led` runs marker_for with a fixed home and shortens the outcome to
 * "workspace/project", "nowhere" or "unusable". No files are written: the folders are mere names.
 */
#include "cli/checkout/home_routes.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "cli/checkout/marker.h"

namespace orvane::cli {
namespace {

constexpr std::string_view names = "route_workspace = \"work\"\nroute_project = \"app\"\n";

// Reads the result with marker::quoted, as find_event_project does, so it also shows that a
// route's project wins over the `project = "usual"` that follows it.
std::string led(const std::string& routes, const char* directory, const std::optional<RepositoryIdentity>& repository = {}) {
  const auto marker = home_routes::marker_for(routes, "/home/ana", directory, repository);
  if (!marker) return "nowhere";
  if (*marker == home_routes::unusable) return "unusable";
  return marker::quoted(*marker, "workspace").value_or("") + "/" + marker::quoted(*marker, "project").value_or("");
}

TEST(HomeRoutesTest, LeadCheckoutsToTheirProjects) {
  // The second folder is written with "/./" and a slash at its end, and must still be found as
  // /home/ana/src/lib.
  const std::string routes =
      fmt::format("project = \"usual\"\n\n[routes.path.\"~/src\"]\n{}\n[routes.path.\"~/src/./lib/\"]\nroute_workspace = \"w\"\n"
                  "route_project = \"lib\"\n[routes.identity.\"git.example/acme/depot\"]\nroute_workspace = \"w\"\n"
                  "route_project = \"depot\"\n", names);
  EXPECT_EQ(led(routes, "/home/ana/src/x"), "work/app");
  EXPECT_EQ(led(routes, "/home/ana/src/lib/deep"), "w/lib") << "the innermost folder";
  // "source" begins like "src" only in part, and lies beside that folder, not in it.
  EXPECT_EQ(led(routes, "/home/ana/source"), "nowhere");
  // Both the folder and the identity match here, and the identity wins.
  EXPECT_EQ(led(routes, "/home/ana/src", RepositoryIdentity{"git.example/acme/depot", IdentitySource::git_remote}), "w/depot");
  EXPECT_EQ(led("project = \"usual\"\n", "/home/ana/src"), "nowhere");
}

TEST(HomeRoutesTest, AMistakeMakesAllUnusable) {
  // Tried by itself first, so that the failures below come from what is added to it.
  const std::string good = fmt::format("[routes.path.\"~/src\"]\n{}", names);
  EXPECT_EQ(led(good, "/home/ana/src"), "work/app");
  // In order: an unknown key, an unknown kind, one folder twice, a relative folder, one outside
  // the home, an identity in capitals, a project without quotes, a workspace in capitals, and a
  // route key without a table. The directory matches none of them, yet the answer must be
  // "unusable".
  for (const std::string& bad :
       {good + "route_projekt = \"x\"\n", good + "\n[routes.folder.\"/x\"]\n" + std::string(names),
        good + "\n[routes.path.\"~/a/../src\"]\n" + std::string(names), fmt::format("[routes.path.\"src\"]\n{}", names),
        fmt::format("[routes.path.\"~/../bo\"]\n{}", names), fmt::format("[routes.identity.\"Git.example/acme/x\"]\n{}", names),
        std::string("[routes.path.\"~/src\"]\nroute_workspace = \"work\"\nroute_project = customer\n"),
        std::string("[routes.path.\"~/src\"]\nroute_workspace = \"Work\"\nroute_project = \"x\"\n"),
        std::string("route_project = \"x\"\n")})
    EXPECT_EQ(led(bad, "/elsewhere"), "unusable") << bad;
}

}  // namespace
}  // namespace orvane::cli
