/*
 * Checks where a place leads, mostly by carrying the work out and comparing the workspace and name
 * of the project. The tests go from plain folders and names, over renames, moves and remotes that
 * come later, to people who shut each other out, and end with a look at the queries themselves.
 * Calls within a test build on each other: a project or session that one leaves behind is a sign
 * for the next, so their order matters. Earlier work exists only once a session is stored, which
 * begin_session() does and found() does not.
 */
#include "store/sessions/project_of_work.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sqlite3.h>

#include "base/test_directory.h"
#include "core/project_names.h"
#include "store/errors.h"
#include "store/projects/belongings.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/successor.h"
#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane::work {
namespace {

RepositoryIdentity remote(std::string text) { return {std::move(text), IdentitySource::git_remote}; }

struct ProjectOfWorkTest : DatabaseTest {
  // Unrestricted, so that access rights don't decide where this worker's work goes.
  const Worker alone{.viewer = {.is_unrestricted = true}};

  std::string found(const Place& place) {
    // The work is carried out first, since find() has nothing to return before the project exists.
    // The second look then has to agree with it, which also shows that the new project is found
    // again.
    const Scope scope =
        carry_out(db, place, alone, {.home = "/home/anna"});
    EXPECT_EQ(find(db, place, alone, {.home = "/home/anna"}).value().scope, scope);
    const auto project = projects::get(db, scope.project);
    return project->workspace_name + "/" + project->name;
  }
  Scope begin_session(const Place& place, const Worker& worker) {
    const Scope scope = carry_out(db, place, worker, {});
    // Whoever may not write the project leaves no session there, so the visit doesn't count as
    // earlier work in later calls.
    if (!access::denial(db, worker.viewer, scope.project, Access::write))
      sessions::begin(db, {.id = Uuid::generate(), .scope = scope, .agent = AgentKind::codex, .directory = place.directory,
                           .repository_id = place.repository_id, .owner = worker.owner});
    return scope;
  }
  std::string work_at(const Place& place, const Worker& worker) {
    return projects::get(db, begin_session(place, worker).project)->name;
  }
};

TEST_F(ProjectOfWorkTest, ADirectoryBelongsToTheProjectAroundIt) {
  EXPECT_EQ(found({.directory = "/srv/api"}), "default/api");
  EXPECT_EQ(found({.directory = "/srv/api/src/"}), "default/api");
  // The second path differs in slashes and letter case and still lies inside the first.
  EXPECT_EQ(found({.directory = "C:\\Work\\Web"}), "default/Web");
  EXPECT_EQ(found({.directory = "c:/work/web/src"}), "default/Web");
  // The repository /srv/api/lib lies inside the project at /srv/api but gets nothing from it, and
  // the new project is called after the directory, not after the repository.
  EXPECT_EQ(found({.directory = "/srv/api/lib/x", .repository = "/srv/api/lib"}), "default/x");
  EXPECT_EQ(found({.directory = "/srv/api/src", .repository = "/srv/api"}), "default/api");
  // This directory lies outside its repository, so it is a further working tree, and the main one
  // is looked up in its place.
  EXPECT_EQ(found({.directory = "/srv/api-fix", .repository = "/srv/api"}), "default/api");
  // The home directory gets a project when somebody works right in it, but that project must not
  // swallow all the folders below it.
  EXPECT_EQ(found({.directory = "/home/anna"}), "default/anna");
  EXPECT_EQ(found({.directory = "/home/anna/notes"}), "default/notes") << "not that of the home";
  EXPECT_EQ(found({}), "default/scratch");
  EXPECT_EQ(found({.directory = "/srv/api", .workspace = "acme"}), "acme/api");
  // A slash can't stay in a workspace's name and becomes a hyphen.
  EXPECT_EQ(found({.directory = "/srv/api", .workspace = "acme/team"}), "acme-team/api");
}

TEST_F(ProjectOfWorkTest, WhoeverOnlyAsksMakesNothing) {
  const RepositoryIdentity api{"host/acme/api", IdentitySource::git_remote};
  // There is neither such a workspace nor such a project, and the question must not make them.
  EXPECT_FALSE(find(db, {.directory = "/srv/api", .workspace = "acme"}, {}, {}));
  add_project("default", {.name = "api", .identity = RepositoryIdentity{"host/x/api", api.source}});
  // Both the name and the folder's name fit, but the identities differ, so the repository must not
  // get this project.
  EXPECT_FALSE(find(db, {.directory = "/srv/api", .identity = api}, {}, {}))
      << "that one is of another repository";
  EXPECT_FALSE(find(db, {.project = "_global"}, {}, {}));
  // Only the project added by hand is there after three questions.
  EXPECT_EQ(projects::all(db).size(), 1);
}

TEST_F(ProjectOfWorkTest, AMarkedProjectIsTheOneThatIsCalledSo) {
  EXPECT_EQ(found({.directory = "/srv/api", .project = "tools", .is_marked = true}),
            "default/tools");
  // The project "tools" was made without a directory, so it doesn't lie around /srv/api/src, and
  // this folder begins its own.
  EXPECT_EQ(found({.directory = "/srv/api/src"}), "default/src")
      << "the marker is for its own readers";
  EXPECT_EQ(found({.project = "acme/tools", .is_marked = true}), "default/acme-tools");
  // Two repositories are both called "lib" for short. A marker can't be asked which one it means,
  // and both are open, so neither is chosen.
  for (const char* host : {"a", "b"})
    add_project("default", {.name = host,
                            .identity = RepositoryIdentity{fmt::format("{}/x/lib", host),
                                                           IdentitySource::git_remote}});
  EXPECT_EQ(found({.project = "lib", .is_marked = true}), "default/lib") << "neither a nor b";
  // The same reserved name gives nothing when find() asks, but an error when work is to be carried
  // out.
  EXPECT_THROW(found({.project = "_global"}), StoreError);
}

TEST_F(ProjectOfWorkTest, FoldersOfOneNameShareAProjectButNotThatOfARepository) {
  EXPECT_EQ(found({.directory = "/work/api"}), "default/api");
  // Neither folder exists on this machine, so nothing shows that they are two, and they share the
  // project.
  EXPECT_EQ(found({.directory = "/oss/api"}), "default/api");
  add_project("default", {.name = "acme-web", .identity = RepositoryIdentity{
                                                  "host/acme/web", IdentitySource::git_remote}});
  // The short name "web" leads to acme-web, which has a repository and so is closed to plain
  // folders; the new project has to take the next number.
  EXPECT_EQ(found({.directory = "/work/web"}), "default/web-2") << "that name leads to the repository";
  EXPECT_EQ(found({.directory = "/work/acme-web"}), "default/acme-web-2");
  EXPECT_EQ(found({.directory = "/work/acme-web/src"}), "default/acme-web-2");
  // The project web-2 is reached because its folder /work/web is itself called web. The number in
  // its name doesn't matter.
  EXPECT_EQ(found({.directory = "/elsewhere/web"}), "default/web-2");
  EXPECT_EQ(found({.directory = "/work/web/src", .folder = "web"}), "default/web-2");
}

TEST_F(ProjectOfWorkTest, WhatWasRenamedOrMovedIsFoundByWhoeverDoesNotKnowIt) {
  const RepositoryIdentity repository{"host/acme/web", IdentitySource::git_remote};
  // One place for each way of looking: by folder, by the marker's name and by repository.
  const Place folder{.directory = "/srv/api"}, marked{.project = "tools", .is_marked = true},
      checkout{.directory = "/srv/web", .identity = repository, .takes_repository_name = true};
  const auto rename = [&](const char* name, const char* to) {
    projects::rename(db, projects::find_exactly(db, *workspaces::find(db, "default"), name)->scope, to, {});
  };
  for (const Place& place : {folder, marked, checkout}) found(place);
  rename("api", "engine");
  rename("tools", "kit");
  rename("acme-web", "shop");
  EXPECT_EQ(found(folder), "default/engine");
  EXPECT_EQ(found(marked), "default/kit");
  EXPECT_EQ(found(checkout), "default/shop") << "it does not get the repository's name back";
  EXPECT_EQ(found({.directory = "/elsewhere/api"}), "default/engine") << "folders of one name share a project";

  const Uuid work = workspaces::get_or_create(db, "work");
  // Each project is moved by hand. The copy read before the update still holds the old workspace,
  // so note_successor() records where the project used to be.
  for (const projects::Project& project : projects::all(db)) {
    belongings::move(db, project.scope, work);
    db.run("UPDATE projects SET workspace_id = ?1 WHERE id = ?2", work, project.scope.project);
    projects::note_successor(db, project, project.scope.project);
  }
  // The places name no workspace, so they ask in "default", where none of the three projects is
  // any more; only the noted successors lead on to "work".
  EXPECT_EQ(found(folder), "work/engine");
  EXPECT_EQ(found({.directory = "/srv/api/src"}), "work/engine");
  // Two steps lie between: "tools" became "kit", and "kit" then moved.
  EXPECT_EQ(found(marked), "work/kit") << "by the name before the last";
  EXPECT_EQ(found(checkout), "work/shop");
  // All of these detours have made no new project.
  EXPECT_EQ(projects::all(db).size(), 3);

  // A new project now bears the old name, and an exact name goes before a former one.
  add_project("default", {.name = "tools"});
  EXPECT_EQ(found(marked), "default/tools") << "what is called so today comes first";
}

TEST_F(ProjectOfWorkTest, TwoFoldersOfOneNameAreToldApart) {
  const TestDirectory home;
  // The folders are really made, because two of one name are told apart only if both can be seen
  // on this machine.
  const auto folder = [&](const char* name) {
    std::filesystem::create_directories(home.path() / name);
    return (home.path() / name).string();
  };
  EXPECT_EQ(found({.directory = folder("acme/backend")}), "default/backend");
  // acme/backend is there as well and is another folder, so the name gets a number. The same call
  // again must find that project and not go on to backend-3.
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/backend-2");
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/backend-2");
  // With its folder gone, "backend" counts as moved and is free to be found from another place.
  // backend-2 still has its folder and is not mixed up with it.
  std::filesystem::remove(home.path() / "acme/backend");
  EXPECT_EQ(found({.directory = folder("moved/backend")}), "default/backend");

  projects::rename(db, projects::find_exactly(db, *workspaces::find(db, "default"), "backend-2")->scope, "engine", {});
  // Its folder leads to it, whatever it is called now.
  EXPECT_EQ(found({.directory = folder("umbrella/backend")}), "default/engine");
  // The former name "backend-2" leads to the engine, but this is visibly another folder. The name
  // stays reserved for the old project, so the new one gets a further number.
  EXPECT_EQ(found({.directory = folder("third/backend-2")}), "default/backend-2-2") << "never was the engine's folder";
}

TEST_F(ProjectOfWorkTest, WhoeverCameFirstSilencesNobody) {
  const Ground ground{.new_projects = AccessMode::restricted};
  // Anna and mal are users and ben is a visitor, so the loop below covers both kinds of people.
  const Worker mal{{.user = add_user("mal")}, "user:mal"}, anna{{.user = add_user("anna")}, "user:anna"},
      ben{{.visitor = Uuid::generate()}, "user:ben"};
  // Besides returning the name, this demands that the worker may write what they got, and that a
  // question leads to the same project.
  const auto project = [&](const Worker& worker, const Place& place) {
    const Scope scope = carry_out(db, place, worker, ground);
    EXPECT_FALSE(access::denial(db, worker.viewer, scope.project, Access::write));
    EXPECT_EQ(find(db, place, worker, ground)->scope, scope);
    return projects::get(db, scope.project)->name;
  };
  const RepositoryIdentity secret{"host/acme/secret", IdentitySource::git_remote};
  // Mal takes folders that lie around everybody else's work, and then the repository itself. As
  // new projects are restricted here, all three are shut to the others.
  project(mal, {.directory = "/home"});
  project(mal, {.directory = "/srv"});
  EXPECT_EQ(project(mal, {.directory = "/x/secret", .identity = secret}), "secret");
  const Place claimed{.directory = "/srv/secret", .identity = secret};
  for (const Worker& worker : {anna, ben}) {
    project(worker, {.directory = "/home/notes"});
    // Mal's project holds the repository, but can't be read, so this worker begins one of their
    // own.
    const std::string own = project(worker, claimed);
    EXPECT_NE(own, "secret");
    // From a subfolder they must come back to that same project and not begin a third.
    EXPECT_EQ(project(worker, {.directory = "/srv/secret/src", .identity = secret}), own);
  }
  // Asked for by its name, it stays closed.
  const Scope marked = carry_out(
      db, {.directory = "/srv/a", .project = "secret", .is_marked = true}, anna, ground);
  // Somebody who asks by name gets the closed project as the answer, and with it the refusal, in
  // place of a new project.
  EXPECT_TRUE(access::denial(db, anna.viewer, marked.project, Access::write));
}

TEST_F(ProjectOfWorkTest, NobodyLearnsNamesByTryingOutDirectories) {
  // The closed project's folder lies around the one that ben asks from.
  add_project("default", {.name = "merger", .repo_path = "/srv/x"}, AccessMode::restricted);
  try {
    find(db, {.directory = "/srv/x/src"}, {{.user = add_user("ben")}}, {});
    FAIL() << "it is closed";
  } catch (const ScopeError& error) {
    // The refusal says "src", the name of ben's own folder. If it said "merger", trying out
    // directories would reveal what closed projects are called.
    EXPECT_EQ(std::string(error.what()).find("not authorized for src."), 0) << error.what();
  }
}

TEST_F(ProjectOfWorkTest, ARepositoryHasOneProjectWhereverItLies) {
  const RepositoryIdentity api{"host/acme/api", IdentitySource::git_remote};
  Place place{.directory = "/srv/api", .identity = api, .takes_repository_name = true};
  EXPECT_EQ(found(place), "default/acme-api");
  // The path and the folder's name are both new; the identity alone leads back.
  place.directory = "/home/anna/api-2";
  EXPECT_EQ(found(place), "default/acme-api");
  place.project = "mine";
  place.is_marked = true;
  // A marker with another name outweighs the repository.
  EXPECT_EQ(found(place), "default/mine");
  place.has_aliases = true;
  // With aliases the marked project is the repository's, so the identity decides again and "mine"
  // is left alone.
  EXPECT_EQ(found(place), "default/acme-api");
}

TEST_F(ProjectOfWorkTest, ARepositoryKeepsItsProjectWhenItGetsARemote) {
  EXPECT_EQ(found({.directory = "/far/shop", .repository = "/far/shop"}), "default/shop");
  // The folder's project is adopted and renamed within this one call, although the directory is
  // now one level deeper.
  EXPECT_EQ(found({.directory = "/far/shop/src",
                   .repository = "/far/shop",
                   .identity = RepositoryIdentity{"host/acme/store", IdentitySource::git_remote},
                   .takes_repository_name = true}),
            "default/acme-store")
      << "also on a machine that we don't see";
  // Adopted, not made beside the first.
  EXPECT_EQ(projects::all(db).size(), 1);
}

// A machine that joins a shared wiki knows nothing of the moves on the others.
TEST_F(ProjectOfWorkTest, ARepositoryIsFoundInWhateverWorkspaceItsProjectIs) {
  const Place till{.directory = "/srv/till", .identity = remote("host/acme/till"), .takes_repository_name = true};
  const Scope moved = add_project("work", {.name = "till", .identity = till.identity});
  // The place names no workspace, so "default" holds nobody back from the project in "work".
  EXPECT_EQ(found(till), "work/till");
  Place chosen = till;
  chosen.workspace = "own";
  EXPECT_EQ(found(chosen), "own/acme-till") << "where somebody says so";

  // The other machine did not know, either: its new project arrives where the old one was.
  projects::Project before = *projects::get(db, moved.project);
  before.workspace_name = "default";
  projects::note_successor(db, before, moved.project);
  // Now two projects have the same identity. The older address leads to the moved one, and that
  // has to win over the newcomer.
  add_project("default", {.name = "till", .identity = till.identity});
  EXPECT_EQ(found(till), "work/till");
}

TEST_F(ProjectOfWorkTest, AForkHasAProjectOfItsOwn) {
  const auto checkout = [&](const char* repository) {
    return found({.directory = "/srv/api", .identity = remote(repository), .takes_repository_name = true});
  };
  EXPECT_EQ(checkout("host/acme/api"), "default/acme-api");
  // Folder and short name are the same as above, and only the host differs. The identity keeps
  // them apart, so the second gets a number.
  EXPECT_EQ(checkout("other/acme/api"), "default/acme-api-2");
  // The first must still be found after the other one has worked in the same folder.
  EXPECT_EQ(checkout("host/acme/api"), "default/acme-api");
}

TEST_F(ProjectOfWorkTest, AProjectWithoutRepositoryIsAdoptedByWhoeverMayWriteIt) {
  const Worker anna{{.user = add_user("anna")}}, ben{{.user = add_user("ben")}};
  // Closed, made by anna, and without a repository or folder so far.
  const Scope api = add_project("default", {.name = "api", .creator = anna.viewer.user}, AccessMode::restricted);
  Place place{.directory = "/srv/api", .identity = remote("host/acme/api")};
  // Ben is led to the project as well, but as he may not write it, his visit must not tie his
  // repository to it.
  EXPECT_EQ(carry_out(db, place, ben, {}), api);
  EXPECT_FALSE(projects::get(db, api.project)->identity);
  EXPECT_EQ(carry_out(db, place, anna, {}), api);
  EXPECT_EQ(projects::get(db, api.project)->identity, place.identity);
  // The project keeps its name until a place asks for the repository's name, as the last lines do.
  EXPECT_EQ(found(place), "default/api");
  place.takes_repository_name = true;
  EXPECT_EQ(found(place), "default/acme-api");
}

TEST_F(ProjectOfWorkTest, ACloneGetsNothingOfItsNamesakes) {
  const TestDirectory machine;
  const auto clone = [&](const std::string& name, const char* repository, const char* folder = "") {
    // The .git folder is made on disk, because these places carry no repository path.
    std::filesystem::create_directories(machine.path() / name / ".git");
    return Place{.directory = (machine.path() / name).string() + folder, .identity = remote(repository)};
  };
  // Only the directory of this clone is used; its empty identity is dropped with the rest.
  const Scope shop = add_project("default", {.name = "shop", .repo_path = clone("work/shop", "").directory});
  add_session(shop);
  // The folder is called the same, but lies elsewhere while the old one is still there, so it gets
  // neither the project nor its name.
  EXPECT_EQ(found(clone("downloads/shop", "host/evil/shop")), "default/evil-shop");
  // This one lies inside the project's folder but has a .git of its own, so what is around it
  // doesn't count.
  EXPECT_EQ(found(clone("work/shop/vendor/shop", "host/other/shop")), "default/other-shop");
  EXPECT_EQ(found(clone("work/shop", "host/me/shop", "/src")), "default/shop") << "its own remote comes later";

  // Where it was is nothing any more: it has moved.
  add_project("default", {.name = "api", .repo_path = "/gone/api"});
  EXPECT_EQ(found(clone("new/api", "host/me/api")), "default/api");
}

TEST_F(ProjectOfWorkTest, WorkInAFolderOfARepositoryIsItsOwnWhenTheRemoteComes) {
  const TestDirectory machine;
  const std::string root = (machine.path() / "shop").string();
  // The inner repository has its own .git, which separates vendor/lib from the rest of the shop.
  std::filesystem::create_directories(machine.path() / "shop/.git");
  std::filesystem::create_directories(machine.path() / "shop/vendor/lib/.git");
  // The sessions are added in the order src, docs, lib, so lib is the latest of all and docs the
  // latest within the outer repository.
  for (const auto& [name, folder] : {std::pair("src", "/src"), {"docs", "/docs"}, {"lib", "/vendor/lib"}})
    add_session(add_project("default", {.name = name, .repo_path = root + folder}));
  const auto found_from = [&](const std::string& folder) {
    // Only find() is used: carrying the first case out would adopt "src" and change the answer to
    // the second.
    return find(db, {.directory = root + folder, .identity = remote("host/acme/shop")}, alone, {})->name;
  };
  EXPECT_EQ(found_from("/src/deep"), "src");
  EXPECT_EQ(found_from(""), "docs") << "the latest, but not that of another repository";
}

TEST_F(ProjectOfWorkTest, APageMayComeBeforeTheFirstSession) {
  // The project exists under the repository's name before anybody has worked in it, and has no
  // folder yet.
  const Scope api = add_project("default", {.name = "acme-api"});
  found({.directory = "/srv/api", .identity = remote("host/acme/api"), .takes_repository_name = true});
  // The first session has to take this project and give it the folder.
  EXPECT_EQ(projects::get(db, api.project)->repo_path, "/srv/api");
}

TEST_F(ProjectOfWorkTest, ARepositoryIsKnownAfterItsFolderGotAnotherName) {
  Place toll{.directory = "/srv/toll", .repository = "/srv/toll", .repository_id = "a1"};
  EXPECT_EQ(work_at(toll, alone), "toll");
  // Path and name change together, and only the repository's id stays. It was stored with the
  // session that work_at() began, and so leads back.
  toll.directory = toll.repository = "/srv/toll-new";
  EXPECT_EQ(work_at(toll, alone), "toll");
}

// In each case anna has worked in a project, and it is closed to all but her and cleo. Then something changes, or dan, who
// is a stranger, calls something the same.
TEST_F(ProjectOfWorkTest, WhatIsClosedStaysClosed) {
  const Worker anna{{.user = add_user("anna")}, "user:anna"}, cleo{{.user = add_user("cleo")}, "user:cleo"},
      dan{{.user = add_user("dan")}, "user:dan"};
  // Without a second argument the path is its own repository, one that has no remote.
  const auto folder = [](std::string path, std::string repository = {}) {
    return Place{.directory = path, .repository = repository.empty() ? path : repository};
  };
  const auto clone = [](std::string path, std::string_view repository) {
    return Place{.directory = path, .repository = path, .identity = remote(std::string(repository)), .takes_repository_name = true};
  };
  const auto in = [](const char* workspace, Place place) {
    place.workspace = workspace;
    return place;
  };
  const auto marked = [](std::string path, std::string project) {
    return Place{.directory = path, .project = project, .is_marked = true};
  };
  // One case is one story: anna begins at the first place, her project is closed, others work in
  // the meantime, and then somebody comes from the last place. The final field is the name of the
  // project they must end up in, which may be the closed one or a new one that is just as closed.
  const struct {
    const char* what;
    Place before;
    std::vector<std::pair<const Worker*, Place>> meanwhile;  // by whom
    const Worker& who;
    Place after;
    const char* project;
  } cases[] = {
      {"a remote comes", folder("/a/wage"), {}, anna, clone("/a/wage", "h/acme/wage"), "acme-wage"},
      {"a remote comes that dan knows", folder("/a/fee"), {{&dan, clone("/d/fee", "h/acme/fee")}}, anna,
       clone("/a/fee", "h/acme/fee"), "fee"},
      {"the repository gets another name", clone("/a/levy", "h/acme/levy"), {}, anna, clone("/a/levy", "h/acme/levies"),
       "acme-levies"},
      {"another address", clone("/a/pay", "h/acme/pay"), {}, cleo, clone("/c/pay", "alias/acme/pay"), "acme-pay-2"},
      {"another letter case", clone("/a/due", "h/acme/due"), {}, cleo, marked("/c/x", "Acme-Due"), "Acme-Due"},
      {"dan works in a home", folder("/srv/rota"), {{&cleo, folder("/data/cleo/rota")}, {&dan, {.directory = "/data/cleo"}}},
       cleo, {.directory = "/data/cleo/rota"}, "rota"},
      {"dan works inside", folder("/srv/dues"), {{&dan, folder("/srv/dues/src")}}, cleo, folder("/srv/dues/src", "/srv/dues"),
       "dues"},
      {"dan has a folder of that name", clone("/a/loan", "h/acme/loan"), {{&dan, folder("/d/loan")}}, cleo,
       marked("/c/bank", "loan"), "acme-loan"},
      {"dan has a repository of that name", clone("/a/lend", "h/acme/lend"), {{&dan, clone("/d/lend", "h/dan/lend")}}, cleo,
       marked("/c/lend", "lend"), "acme-lend"},
      {"dan claims it where nobody has it", in("fin", clone("/a/tax", "h/acme/tax")),
       {{&dan, in("default", clone("/d/tax", "h/acme/tax"))}}, cleo, clone("/c/tax", "h/acme/tax"), "tax-2"},
      {"dan claims another address", clone("/a/tip", "h/acme/tip"), {{&dan, clone("/d/tip", "alias/acme/tip")}}, cleo,
       clone("/c/tip", "alias/acme/tip"), "tip-2"},
      {"a clone of the folder", folder("/a/fine"), {}, cleo,
       {.directory = "/c/mine", .repository = "/c/mine", .origin = "/a/fine"}, "mine"},
      {"a clone of a clone", clone("/a/rate", "h/acme/rate"), {{&cleo, clone("/c/rate", "h/acme/rate")}}, cleo,
       {.directory = "/c/trial", .repository = "/c/trial", .origin = "/c/rate"}, "trial"},
      {"a fork", clone("/a/rent", "h/acme/rent"), {{&cleo, clone("/c/rent", "h/acme/rent")}}, cleo,
       clone("/c/fork/rent", "h/cleo/rent"), "cleo-rent"},
      {"a repository begins inside", folder("/a/bill"), {}, anna, folder("/a/bill/part"), "part"},
      {"the marker file is gone", marked("/a/staff", "staff"), {{&cleo, marked("/c/office", "staff")}}, cleo,
       folder("/c/office"), "office"},
  };
  for (const auto& [what, before, meanwhile, who, after, project] : cases) {
    // The project begins open and is closed only afterwards, so anna already has earlier work
    // there. Cleo gets a grant, but no work of her own unless the case gives her some.
    const Scope closed = begin_session(before, anna);
    db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", closed.project);
    db.run("INSERT INTO project_grants VALUES (?1, ?2, ?3, 'write', NULL, 0)", closed.workspace, closed.project, cleo.viewer.user);
    // These sessions come after the closing, so what dan begins is open and younger than anna's
    // project.
    for (const auto& [worker, place] : meanwhile) begin_session(place, *worker);
    // The second round finds what the first has left behind. It must lead to the same name and not
    // to one more project.
    for (int i = 0; i < 2; ++i) {
      const Scope found = begin_session(after, who);
      EXPECT_EQ(projects::get(db, found.project)->name, project) << what;
      for (const Worker* reader : {&anna, &cleo, &dan})
        EXPECT_EQ(access::denial(db, reader->viewer, found.project, Access::read).has_value(), reader == &dan) << what;
    }
  }
}

TEST_F(ProjectOfWorkTest, WhoeverLeftAClosedProjectOpensNothingFromItsCheckout) {
  const Worker anna{{.user = add_user("anna")}, "user:anna"}, ben{{.user = add_user("ben")}, "user:ben"};
  Place wage{.directory = "/b/wage", .repository = "/b/wage", .repository_id = "b", .identity = remote("h/acme/wage")};
  const Scope closed = begin_session({.directory = "/a/wage", .identity = wage.identity}, anna);
  // Ben works there while the project is still open, and his session stores the repository's id.
  begin_session(wage, ben);
  // Unlike in the test above nobody gets a grant, so ben is shut out from here on.
  db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", closed.project);
  wage.identity = remote("h/acme/wages");
  // The new address leads to no project, and ben has no closed one that he may write. His lost
  // work is the last sign, and it must lead to the old project in place of a new open one.
  EXPECT_EQ(carry_out(db, wage, ben, {}), closed) << "where they may not write";
}

TEST_F(ProjectOfWorkTest, EachOfAProjectsPeopleIsKnownInTheirOwnFolder) {
  const Worker anna{{.user = add_user("anna")}, "user:anna"}, cleo{{.user = add_user("cleo")}, "user:cleo"};
  const Scope notes = begin_session({.directory = "/a/notes"}, anna);
  // Cleo joins by the folder's name alone, and this session makes /c/notes a spot where she has
  // worked.
  EXPECT_EQ(begin_session({.directory = "/c/notes"}, cleo), notes);
  projects::rename(db, notes, "log", {});
  add_project("default", {.name = "notes"});
  // The new "notes" fits by name, but her earlier work in this folder is the stronger sign and
  // leads to the renamed one.
  EXPECT_EQ(begin_session({.directory = "/c/notes"}, cleo), notes);

  // The remote is seen first from a further working tree.
  const Scope core = add_project("default", {.name = "core", .creator = cleo.viewer.user});
  // No remote yet; the session ties the repository with the id "a" to "core".
  Place tree{.directory = "/a/core", .repository = "/a/core", .repository_id = "a"};
  EXPECT_EQ(begin_session(tree, anna), core);
  // The directory lies outside the repository now, while its main tree and id stay the same. That
  // is enough to find "core" and give it the remote.
  tree.directory = "/a/trees/fix";
  tree.identity = remote("h/acme/core");
  begin_session(tree, anna);
  EXPECT_EQ(projects::get(db, core.project)->identity, tree.identity);
}

TEST_F(ProjectOfWorkTest, WhatBeginsWhereARepositoryWasIsSomethingElse) {
  const TestDirectory machine;
  const std::string web = (machine.path() / "web").string(), moved = (machine.path() / "site").string();
  Place place{.directory = web, .repository = web, .identity = remote("h/acme/web"), .takes_repository_name = true};
  std::filesystem::create_directories(web);
  EXPECT_EQ(found(place), "default/acme-web");
  std::filesystem::rename(web, moved);
  place.directory = place.repository = moved;
  // Found by its identity, and carrying the work out records the new folder. Without that the next
  // step would go wrong.
  EXPECT_EQ(found(place), "default/acme-web");
  std::filesystem::create_directories(web);
  // The old path exists again, but belongs to no project any more. The name "web" still leads to
  // acme-web, so the new one is numbered.
  EXPECT_EQ(found({.directory = web}), "default/web-2");

  // Folders without a repository move, too, and keep what they have.
  const auto folder = [&](const char* name) {
    std::filesystem::create_directories(machine.path() / name);
    return (machine.path() / name).string();
  };
  EXPECT_EQ(found({.directory = folder("old/notes")}), "default/notes");
  std::filesystem::remove(machine.path() / "old/notes");
  // The old folder is gone, so this one is taken for the same notes and becomes the project's
  // folder.
  EXPECT_EQ(found({.directory = folder("new/notes")}), "default/notes");
  // A repository of the same name next to an existing folder gets its own project.
  EXPECT_EQ(found({.directory = folder("downloads/notes"), .identity = remote("h/evil/notes"), .takes_repository_name = true}),
            "default/evil-notes");
  // The stranger's clone has changed nothing for the notes.
  EXPECT_EQ(found({.directory = folder("new/notes")}), "default/notes");
}

// With a thousand projects nobody must wait for a look at each.
TEST_F(ProjectOfWorkTest, NothingReadsAWholeTable) {
  const Worker ben{{.user = add_user("ben")}, "user:ben"};
  const Place checkout{.directory = "/srv/web", .repository = "/srv/web", .identity = remote("host/acme/web"),
                       .takes_repository_name = true};
  const Place folder{.directory = "/srv/notes"}, marked{.directory = "/srv/x", .project = "tools", .is_marked = true};
  // This first round makes the projects, so that the traced one below is all about finding them.
  for (const Place& place : {checkout, folder, marked}) begin_session(place, ben);

  std::vector<std::string> scans;
  // SQLite calls this when a statement has finished. As it takes a plain function pointer, the
  // lambda can't capture anything, and the list comes in as the context argument.
  const auto note_scan = [](unsigned, void* list, void* statement, void*) {
    auto* const finished = static_cast<sqlite3_stmt*>(statement);
    // The last argument sets the counter back to zero, so a statement that is used again is judged
    // by its latest run alone.
    if (sqlite3_stmt_status(finished, SQLITE_STMTSTATUS_FULLSCAN_STEP, 1) > 0)
      static_cast<std::vector<std::string>*>(list)->push_back(sqlite3_sql(finished));
    return 0;
  };
  // Set up only now, so that scans during the preparation are not held against the code.
  sqlite3_trace_v2(db.handle(), SQLITE_TRACE_PROFILE, note_scan, &scans);

  for (const Place& place : {checkout, folder, marked}) carry_out(db, place, ben, {});
  const Scope web = find(db, checkout, ben, {})->scope;
  const ActiveProject active{web, ScopeSource::session};
  // The other ways of getting at a project are traced too: the active one, a short name, a name
  // for writing, and get_or_create() for one that is there.
  scope::for_reading(db, {}, ben.viewer, active);
  scope::for_reading(db, {{}, "notes"}, ben.viewer, active);
  scope::for_writing(db, {"default", "acme-web"}, ben.viewer, active);
  projects::get_or_create(db, web.workspace, {.name = "tools"}, AccessMode::open);
  // The list holds the SQL texts, so a failure shows which statements went through a table.
  EXPECT_THAT(scans, testing::IsEmpty());
}

}  // namespace
}  // namespace orvane::work
