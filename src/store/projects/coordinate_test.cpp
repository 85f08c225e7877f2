/*
 * Asks coordinate_of about names in a workspace and compares the answer, squeezed into one line of
 * text. The fixture supplies look for the question and add for the projects. The test fills the
 * workspace step by step, so what a later line expects depends on the projects added above it.
 */
#include "store/projects/coordinate.h"

#include "store/test_database.h"

namespace orvane {
namespace {

struct ProjectCoordinateTest : DatabaseTest {
  // "status collision current-name candidates", with "+" where the project may take the name.
  std::string look(std::string_view name, const char* remote = nullptr,
                   std::string_view workspace = "acme") {
    projects::CoordinateQuestion question{std::string(workspace), std::string(name)};
    // Without a remote the question carries no identity, and the answer must then leave
    // identity_style empty, which is checked below for both cases.
    if (remote) question.identity = {remote, IdentitySource::git_remote};
    const projects::Coordinate found = projects::coordinate_of(db, question);
    EXPECT_EQ(found.identity_style.has_value(), remote != nullptr);
    return fmt::format("{} {} {} {}{}", record::name(found.status),
                       found.collision_reason ? record::name(*found.collision_reason) : "-",
                       found.current_name.value_or("-"), found.candidate_count,
                       found.rename_eligible ? "+" : "");
  }
  void add(std::string_view name, const char* remote = nullptr) {
    projects::NewProject project{name};
    if (remote) project.identity = {remote, IdentitySource::git_remote};
    add_project("acme", project);
  }
};

TEST_F(ProjectCoordinateTest, TellsWhereANameLeadsAndWhatStandsInBetween) {
  add("site", "forge/acme/web");
  add("tool");
  EXPECT_EQ(look("site", nullptr, "elsewhere"), "missing - - 0");
  EXPECT_EQ(look("nothing"), "missing - - 0");
  EXPECT_EQ(look("site"), "exact - site 1");
  // From "forge/acme/web" come the canonical name "acme-web" and the legacy name "web". Here the
  // canonical one earns the "+", the legacy one on the next line does not.
  EXPECT_EQ(look("acme-web"), "canonical_compat - site 1+");
  EXPECT_EQ(look("web"), "legacy_compat - site 1");
  // The name leads nowhere, yet the repository does: its project "site" is reported and counted.
  EXPECT_EQ(look("nothing", "forge/acme/web"), "missing - site 1");
  EXPECT_EQ(look("tool", "forge/acme/tool"), "ambiguous unclaimed_identityless_project tool 1");
  EXPECT_EQ(look("site", "forge/acme/other"), "ambiguous cross_identity_occupied site 1");

  // Same path on another forge, so "web" is now the legacy name of two projects.
  add("other-forge", "mirror/acme/web");
  EXPECT_EQ(look("web"), "ambiguous multiple_projects site 2");
  EXPECT_EQ(look("site", "forge/acme/web"), "exact cross_forge_collision site 2");
  // This takes the canonical name of "forge/acme/api" before the repository's project is added, so
  // "api" is found exactly but cannot be given "acme-api".
  add("acme-api");
  add("api", "forge/acme/api");
  EXPECT_EQ(look("api", "forge/acme/api"), "exact canonical_target_occupied api 2");
}

}  // namespace
}  // namespace orvane
