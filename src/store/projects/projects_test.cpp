/*
 * Runs the functions for projects and their settings against a database and checks what they
 * return as well as what they leave in the tables, such as the audit log. The tests cover making
 * and restoring projects, renaming them, finding them by directory, and their settings. Refusals
 * are compared by their text, so whoever changes the wording of an error has to change it here
 * too.
 */
#include "store/projects/projects.h"

#include "core/project_names.h"
#include "store/errors.h"
#include "store/projects/settings.h"
#include "store/test_database.h"

namespace orvane {
namespace {

struct ProjectsTest : DatabaseTest {
  // Catches StoreError alone; any other exception escapes and fails the test. Success has a text
  // of its own, so that it can be compared in the same way.
  template <class Body>
  static std::string error_of(Body&& body) {
    try {
      body();
    } catch (const StoreError& error) {
      return error.what();
    }
    return "no error";
  }
};

TEST_F(ProjectsTest, ReservedNamesHaveAnAccessModeOfTheirOwn) {
  const Uuid anna = add_user("anna");
  // Reads the mode back from the database, so a difference from the one passed in can only come
  // from the name.
  const auto mode_of = [&](std::string_view name, AccessMode mode) {
    return projects::get(db, add_project("default", {.name = name}, mode).project)->access_mode;
  };
  EXPECT_EQ(mode_of("api", AccessMode::restricted), AccessMode::restricted);
  EXPECT_EQ(mode_of("web", AccessMode::open), AccessMode::open);
  // These ask for the opposite of what is expected; with open, the check would pass even if the
  // names had no effect. The private profile below does the same the other way round.
  for (const char* name : {"_profile", "_global", "scratch"})
    EXPECT_EQ(mode_of(name, AccessMode::restricted), AccessMode::open) << name;
  EXPECT_EQ(mode_of(project_names::private_profile_of(anna), AccessMode::open),
            AccessMode::restricted);
}

TEST_F(ProjectsTest, ANewProjectIsKnownToTheReviewOfItsSessions) {
  const Scope api = add_project("acme", {.name = "api"});
  // Compares the whole table, which also shows that there is just one row.
  EXPECT_EQ(db.all<Uuid>("SELECT project_id FROM auto_improve_scheduler_state"),
            std::vector{api.project});
}

TEST_F(ProjectsTest, ARestoredProjectIsTheSameAndStaysPrivate) {
  const Uuid anna = add_user("anna"), workspace = workspaces::get_or_create(db, "default");
  // No creator is given: the only link to anna is her id in the name.
  projects::Project profile{.scope = {workspace, Uuid::generate()},
                            .name = project_names::private_profile_of(anna),
                            .repo_path = "C:\\work\\",
                            .identity = {{"host/acme/api", IdentitySource::git_remote}}};
  const auto restore = [&] { projects::restore(db, profile, AccessMode::open); };
  // The second call meets the row of the first and must accept it, although the path was passed
  // with backslashes and is stored as C:/work.
  restore();
  restore();
  EXPECT_EQ(projects::get(db, profile.scope.project)->repo_path, "C:/work");
  // anna may write because insert took the owner from the name; ben may not even read, although
  // the restore asked for open.
  EXPECT_FALSE(access::denial(db, {.user = anna}, profile.scope.project, Access::write));
  EXPECT_TRUE(access::denial(db, {.user = add_user("ben")}, profile.scope.project, Access::read));

  const std::string id = profile.scope.project.text();
  // The id stays and the contents differ, which restore must refuse rather than overwrite.
  profile.identity.reset();
  profile.repo_path.reset();
  // First comes what the database holds, then what was to be restored. The 16 is the size of the
  // workspace id in bytes.
  EXPECT_EQ(error_of(restore),
            "duplicate: project id " + id +
                " already exists with workspace_id bytes length 16, name='" + profile.name +
                "', repo_path=Some(\"C:/work\"), identity=\"host/acme/api\", "
                "identity_source=\"git_remote\", canonical_name=\"acme-api\", legacy_name=\"api\"; "
                "manifest has workspace=" +
                workspace.text() + ", name='" + profile.name +
                "', repo_path=None, identity=\"\", identity_source=\"\", canonical_name=\"\", "
                "legacy_name=\"\"");
  // Workspaces keep the same rule: a known id with another name is refused.
  EXPECT_EQ(error_of([&] {
              workspaces::restore(db, {workspace, "other"});
            }),
            "duplicate: workspace id " + workspace.text() +
                " already exists as name 'default', not manifest name 'other'");
}

TEST_F(ProjectsTest, ARenameIsRecordedOrRefused) {
  const Scope api = add_project("acme", {.name = "api"});
  const Scope profile = add_project("acme", {.name = "_profile"});
  add_project("acme", {.name = "web"});
  const auto rename = [&](const Scope& scope, std::string_view name) {
    return error_of([&] { projects::rename(db, scope, name, {}); });
  };
  // From here on the project is called app, and the refusals below start from that name.
  EXPECT_EQ(rename(api, " app "), "no error");
  EXPECT_EQ(projects::get(db, api.project)->name, "app");
  EXPECT_EQ(db.value<std::string>("SELECT detail FROM audit_log WHERE op = 'rename_project'"),
            R"({"from":"api","to":"app"})");
  EXPECT_EQ(rename(api, "web"), "project name 'web' is already taken in this workspace");
  EXPECT_EQ(rename(api, " \t"),
            "invalid project name: project name must not be empty or all whitespace");
  EXPECT_EQ(rename(api, "a/b"),
            "invalid project name: project name must not contain '/' (it appears in URL paths)");
  // Not only _profile itself is reserved, but also a name that goes on after it with a dot.
  EXPECT_EQ(rename(api, "_profile.x"),
            "invalid project name: _profile.x is reserved for the cross-project profile");
  EXPECT_EQ(rename(profile, "people"),
            "invalid project name: a cross-project profile project cannot be renamed");
  // Both directions are refused: an ordinary project cannot become _global, and _global cannot
  // become an ordinary one.
  for (const auto& [project, name] : {std::pair(api, "_global"), {add_project("default", {.name = "_global"}), "app"}})
    EXPECT_NE(rename(project, name).find("what all projects share"), std::string::npos) << name;
}

TEST_F(ProjectsTest, ADirectoryBelongsToTheInnermostCheckout) {
  const Scope app = add_project("acme", {.name = "app", .repo_path = "/srv/app"});
  // The slash at the end must not matter: the path is stored without it.
  add_project("acme", {.name = "web", .repo_path = "/srv/app/web/"});
  // A home only because it is passed to around below; /home/bo is known as one by its place.
  add_project("acme", {.name = "home", .repo_path = "/data/ana"});
  add_project("acme", {.name = "other home", .repo_path = "/home/bo"});
  add_project("acme", {.name = "root", .repo_path = "/"});
  const auto found = [&](std::string_view directory) {
    // Only the first is looked at, which is the innermost.
    const auto around = projects::around(db, app.workspace, directory, "/data/ana/");
    return around.empty() ? "none" : around.front().name;
  };
  // Both web and app hold this directory; web lies deeper.
  EXPECT_EQ(found("/srv/app/web/ui"), "web");
  EXPECT_EQ(found("/srv/app"), "app");
  // /srv/application only begins with the same letters as /srv/app and is no folder in it. The
  // others lie below a home, contain '..' or are the root, which is never looked up.
  for (const char* directory : {"/srv/application", "/data/ana/x", "/home/bo/x", "/srv/app/../x", "/"})
    EXPECT_EQ(found(directory), "none") << directory;
}

TEST_F(ProjectsTest, SettingsOfAProjectLastAndHaveDefaults) {
  using namespace project_settings;
  const Uuid api = add_project("acme", {.name = "api"}).project;
  EXPECT_TRUE(profile_participation(db, api).contributes);
  // An id without a project gives the defaults, not an error.
  EXPECT_TRUE(profile_participation(db, Uuid::generate()).consumes);
  // Only one of the two settings is named; the other must still be true afterwards.
  set_profile_participation(db, api, {.contributes = false});
  EXPECT_FALSE(profile_participation(db, api).contributes);
  EXPECT_TRUE(profile_participation(db, api).consumes);

  EXPECT_EQ(retrieval_defaults(db, api).result_limit, std::nullopt);
  set_retrieval_defaults(db, api, {.result_limit = 30, .min_relevance = 0.3f});
  EXPECT_EQ(retrieval_defaults(db, api).result_limit, 30);
  EXPECT_EQ(retrieval_defaults(db, api).min_relevance, 0.3f);

  // Returns the mode from before the call, hence open first and restricted the second time, and
  // nothing for an unknown project.
  EXPECT_EQ(set_access_mode(db, api, AccessMode::restricted, {}), AccessMode::open);
  EXPECT_EQ(set_access_mode(db, api, AccessMode::restricted, {}), AccessMode::restricted);
  EXPECT_EQ(set_access_mode(db, Uuid::generate(), AccessMode::restricted, {}), std::nullopt);
  // Of the three calls only the first changed something, so there is one entry.
  EXPECT_EQ(db.all<std::string>("SELECT detail FROM audit_log"),
            std::vector<std::string>{R"({"previous":"open","mode":"restricted"})"});
}

}  // namespace
}  // namespace orvane
