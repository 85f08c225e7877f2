/*
 * Checks to which project a place leads, against a test database. Many cases go through `found`,
 * which makes or finds the project and then looks it up again, so that both entry points have to
 * agree. What one line makes stays there for the next lines of its test, so their order is part of
 * the case. The cases about closed projects call the functions directly, with viewers of limited
 * rights.
 */
#include "hooks/project.h"

#include <gtest/gtest.h>

#include "base/test_directory.h"
#include "core/project_names.h"
#include "store/errors.h"
#include "store/projects/belongings.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/successor.h"
#include "store/test_database.h"

namespace orvane::hooks {
namespace {

struct HookProjectTest : DatabaseTest {
  // Returns "workspace/name". The lookup has to come second: before the project is made there may
  // be nothing to find, and `value()` would throw. The viewer is unrestricted, so that rights have
  // no say in these results.
  std::string found(const Place& place) {
    const Scope scope =
        find_or_make_project(db, place, {.is_unrestricted = true}, {.home = "/home/anna"});
    EXPECT_EQ(find_project(db, place, {.is_unrestricted = true}, {.home = "/home/anna"}).value().scope, scope);
    const auto project = projects::get(db, scope.project);
    return project->workspace_name + "/" + project->name;
  }
};

TEST_F(HookProjectTest, ADirectoryBelongsToTheProjectAroundIt) {
  EXPECT_EQ(found({.directory = "/srv/api"}), "default/api");
  // This lies inside the /srv/api of the line before, so it joins api and gets no project called
  // src.
  EXPECT_EQ(found({.directory = "/srv/api/src/"}), "default/api");
  EXPECT_EQ(found({.directory = "C:\\Work\\Web"}), "default/Web");
  // Neither case nor the kind of slash counts in a path with a drive letter. The name keeps the
  // spelling of the first visit, Web.
  EXPECT_EQ(found({.directory = "c:/work/web/src"}), "default/Web");
  // A repository inside a known folder is a boundary: api lies around it, but isn't taken for it.
  EXPECT_EQ(found({.directory = "/srv/api/lib/x", .repository = "/srv/api/lib"}), "default/x");
  EXPECT_EQ(found({.directory = "/srv/api/src", .repository = "/srv/api"}), "default/api");
  // By its path /srv/api-fix is not below /srv/api. It is the repository that leads from this
  // other working tree to api.
  EXPECT_EQ(found({.directory = "/srv/api-fix", .repository = "/srv/api"}), "default/api");
  EXPECT_EQ(found({.directory = "/home/anna"}), "default/anna");
  EXPECT_EQ(found({.directory = "/home/anna/notes"}), "default/notes") << "not that of the home";
  EXPECT_EQ(found({}), "default/scratch");
  // The directory is already known in default, yet a workspace that the request names gets its own
  // api. On the next line the slash of "acme/team" becomes a dash.
  EXPECT_EQ(found({.directory = "/srv/api", .workspace = "acme"}), "acme/api");
  EXPECT_EQ(found({.directory = "/srv/api", .workspace = "acme/team"}), "acme-team/api");
}

TEST_F(HookProjectTest, WhoeverOnlyAsksMakesNothing) {
  const RepositoryIdentity api{"host/acme/api", IdentitySource::git_remote};
  EXPECT_FALSE(find_project(db, {.directory = "/srv/api", .workspace = "acme"}, {}, {}));
  add_project("default", {.name = "api", .identity = RepositoryIdentity{"host/x/api", api.source}});
  EXPECT_FALSE(find_project(db, {.directory = "/srv/api", .identity = api}, {}, {}))
      << "that one is of another repository";
  // A mere question about `_global` finds nothing, while trying to make it throws, as the end of
  // the next test shows.
  EXPECT_FALSE(find_project(db, {.project = "_global"}, {}, {}));
  EXPECT_EQ(projects::all(db).size(), 1);
}

TEST_F(HookProjectTest, AMarkedProjectIsTheOneThatIsCalledSo) {
  EXPECT_EQ(found({.directory = "/srv/api", .project = "tools", .is_marked = true}),
            "default/tools");
  EXPECT_EQ(found({.directory = "/srv/api/src"}), "default/src")
      << "the marker is for its own readers";
  EXPECT_EQ(found({.project = "acme/tools", .is_marked = true}), "default/acme-tools");
  // Both identities end in lib, so that name fits two projects. The place below leaves `can_ask`
  // off, and therefore a third project is made instead of AmbiguousName being thrown.
  for (const char* host : {"a", "b"})
    add_project("default", {.name = host,
                            .identity = RepositoryIdentity{fmt::format("{}/x/lib", host),
                                                           IdentitySource::git_remote}});
  EXPECT_EQ(found({.project = "lib", .is_marked = true}), "default/lib") << "neither a nor b";
  EXPECT_THROW(found({.project = "_global"}), StoreError);
}

TEST_F(HookProjectTest, FoldersOfOneNameShareAProjectButNotThatOfARepository) {
  EXPECT_EQ(found({.directory = "/work/api"}), "default/api");
  EXPECT_EQ(found({.directory = "/oss/api"}), "default/api");
  add_project("default", {.name = "acme-web", .identity = RepositoryIdentity{
                                                  "host/acme/web", IdentitySource::git_remote}});
  EXPECT_EQ(found({.directory = "/work/web"}), "default/web");
  // The name is taken by the project of a repository, and this folder states no identity that
  // would match it, so it gets the name with a number.
  EXPECT_EQ(found({.directory = "/work/acme-web"}), "default/acme-web-2");
  EXPECT_EQ(found({.directory = "/work/acme-web/src"}), "default/acme-web-2");
  EXPECT_EQ(found({.directory = "/work/web/src", .folder = "web"}), "default/web");
}

TEST_F(HookProjectTest, WhatWasRenamedOrMovedIsFoundByWhoeverDoesNotKnowIt) {
  const RepositoryIdentity repository{"host/acme/web", IdentitySource::git_remote};
  const Place folder{.directory = "/srv/api"}, marked{.project = "tools", .is_marked = true},
      checkout{.directory = "/srv/web", .identity = repository, .takes_repository_name = true};
  const auto rename = [&](const char* name, const char* to) {
    projects::rename(db, projects::find_exactly(db, *workspaces::find(db, "default"), name)->scope, to, {});
  };
  // Made under their first names, api, tools and acme-web, so that the renames leave names behind
  // by which these places still ask.
  for (const Place& place : {folder, marked, checkout}) found(place);
  rename("api", "engine");
  rename("tools", "kit");
  rename("acme-web", "shop");
  EXPECT_EQ(found(folder), "default/engine");
  EXPECT_EQ(found(marked), "default/kit");
  EXPECT_EQ(found(checkout), "default/shop") << "it does not get the repository's name back";
  EXPECT_EQ(found({.directory = "/elsewhere/api"}), "default/engine") << "folders of one name share a project";

  const Uuid work = workspaces::get_or_create(db, "work");
  for (const projects::Project& project : projects::all(db)) {
    belongings::move(db, project.scope, work);
    // `project` was read before this update and still carries the old workspace. So
    // `note_successor` is handed what the project was, beside the id that it keeps.
    db.run("UPDATE projects SET workspace_id = ?1 WHERE id = ?2", work, project.scope.project);
    projects::note_successor(db, project, project.scope.project);
  }
  EXPECT_EQ(found(folder), "work/engine");
  EXPECT_EQ(found({.directory = "/srv/api/src"}), "work/engine");
  EXPECT_EQ(found(marked), "work/kit") << "by the name before the last";
  EXPECT_EQ(found(checkout), "work/shop");
  // Had a former name not led on to its successor, `found` would have made another project, and
  // there would be more than three.
  EXPECT_EQ(projects::all(db).size(), 3);

  add_project("default", {.name = "tools"});
  EXPECT_EQ(found(marked), "default/tools") << "what is called so today comes first";
}

// The folders are created on disk here, because it matters whether the earlier one of the same
// name still exists.
TEST_F(HookProjectTest, TwoFoldersOfOneNameAreToldApart) {
  const TestDirectory home;
  const auto folder = [&](const char* name) {
    std::filesystem::create_directories(home.path() / name);
    return (home.path() / name).string();
  };
  EXPECT_EQ(found({.directory = folder("acme/backend")}), "default/backend");
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/backend-2");
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/backend-2");
  // With acme/backend gone, nothing else lays claim to its project, so moved/backend takes over
  // backend and doesn't become a third one.
  std::filesystem::remove(home.path() / "acme/backend");
  EXPECT_EQ(found({.directory = folder("moved/backend")}), "default/backend");

  projects::rename(db, projects::find_exactly(db, *workspaces::find(db, "default"), "backend-2")->scope, "engine", {});
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/engine");
  EXPECT_EQ(found({.directory = folder("third/backend-2")}), "default/backend-2") << "never was the engine's folder";
}

TEST_F(HookProjectTest, WhoeverCameFirstSilencesNobody) {
  const Ground ground{.new_projects = AccessMode::restricted};
  const Viewer mal{.user = add_user("mal")}, anna{.user = add_user("anna")},
      ben{.visitor = Uuid::generate()};
  // Whoever works somewhere must get a project that they may write, and a lookup afterwards must
  // lead them to the same one.
  const auto project = [&](const Viewer& viewer, const Place& place) {
    const Scope scope = find_or_make_project(db, place, viewer, ground);
    EXPECT_FALSE(access::denial(db, viewer, scope.project, Access::write));
    EXPECT_EQ(find_project(db, place, viewer, ground)->scope, scope);
    return projects::get(db, scope.project)->name;
  };
  const RepositoryIdentity secret{"host/acme/secret", IdentitySource::git_remote};
  // Mal comes first to the folders around the later ones, and then to the repository itself. If
  // rights didn't count, /home/notes and /srv/secret would fall to these restricted projects,
  // where the others can't write.
  project(mal, {.directory = "/home"});
  project(mal, {.directory = "/srv"});
  EXPECT_EQ(project(mal, {.directory = "/x/secret", .identity = secret}), "secret");
  const Place claimed{.directory = "/srv/secret", .identity = secret};
  for (const Viewer& viewer : {anna, ben}) {
    project(viewer, {.directory = "/home/notes"});
    const std::string own = project(viewer, claimed);
    EXPECT_NE(own, "secret");
    // The subfolder leads back to the viewer's own project, although mal's has the same identity
    // and came earlier.
    EXPECT_EQ(project(viewer, {.directory = "/srv/secret/src", .identity = secret}), own);
  }
  // Asked for by its name, it stays closed.
  const Scope marked = find_or_make_project(
      db, {.directory = "/srv/a", .project = "secret", .is_marked = true}, anna, ground);
  EXPECT_TRUE(access::denial(db, anna, marked.project, Access::write));
}

TEST_F(HookProjectTest, NobodyLearnsNamesByTryingOutDirectories) {
  add_project("default", {.name = "merger", .repo_path = "/srv/x"}, AccessMode::restricted);
  try {
    find_project(db, {.directory = "/srv/x/src"}, {.user = add_user("ben")}, {});
    FAIL() << "it is closed";
  } catch (const ScopeError& error) {
    // Position 0 means that the message begins so. It speaks of src, the last part of the asker's
    // own directory, and not of merger, the name that must stay hidden.
    EXPECT_EQ(std::string(error.what()).find("not authorized for src."), 0) << error.what();
  }
}

// One place is changed step by step and keeps its earlier fields. The identity outweighs a new
// directory, a marker's name outweighs the identity, and `has_aliases` gives the identity its
// precedence back.
TEST_F(HookProjectTest, ARepositoryHasOneProjectWhereverItLies) {
  const RepositoryIdentity api{"host/acme/api", IdentitySource::git_remote};
  Place place{.directory = "/srv/api", .identity = api, .takes_repository_name = true};
  EXPECT_EQ(found(place), "default/acme-api");
  place.directory = "/home/anna/api-2";
  EXPECT_EQ(found(place), "default/acme-api");
  place.project = "mine";
  place.is_marked = true;
  EXPECT_EQ(found(place), "default/mine");
  place.has_aliases = true;
  EXPECT_EQ(found(place), "default/acme-api");
}

// The first visit has no identity, so the folder gives the name. The second names the same
// `repository`, now with a remote, and by that the project is recognized and renamed from shop to
// acme-store.
TEST_F(HookProjectTest, ARepositoryKeepsItsProjectWhenItGetsARemote) {
  EXPECT_EQ(found({.directory = "/far/shop", .repository = "/far/shop"}), "default/shop");
  EXPECT_EQ(found({.directory = "/far/shop/src",
                   .repository = "/far/shop",
                   .identity = RepositoryIdentity{"host/acme/store", IdentitySource::git_remote},
                   .takes_repository_name = true}),
            "default/acme-store")
      << "also on a machine that we don't see";
  // The name above would be the same if a second project had been made beside shop. The count
  // rules that out.
  EXPECT_EQ(projects::all(db).size(), 1);
}

}  // namespace
}  // namespace orvane::hooks
