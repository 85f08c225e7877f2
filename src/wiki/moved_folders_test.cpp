/*
 * Plays the other machine: the tests rewrite manifests, or rename and copy the folders of
 * projects, then let take_in_lost_projects() or settle_folder() bring the database into line.
 * present() looks the project up by its id and so finds it wherever it has gone, while the scope
 * in project stays the one that the test began with. Where files that were changed by hand have to
 * become pages, a Reconciliation runs afterwards, before the bodies are compared.
 */
#include "wiki/moved_folders.h"

#include <gtest/gtest.h>
#include <fstream>

#include "store/people/ownership.h"
#include "wiki/lost_projects.h"
#include "wiki/manifests.h"
#include "wiki/reconciliation.h"
#include "wiki/relocation.h"
#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

namespace fs = std::filesystem;

struct MovedFoldersTest : testing::Test, TestWiki {
  projects::Project present() {
    return store.read([&](db::Connection& db) { return *projects::get(db, project.project); });
  }
  fs::path folder(const Scope& scope) { return wiki.files().root() / page_file(scope.workspace, scope.project); }
  // As `git pull` brings it from another machine.
  void arrive(const Scope& from, const projects::Project& as) {
    fs::create_directories(folder(as.scope).parent_path());
    // Before the manifest is written: write() would make the new folder, and a directory can't be
    // renamed onto one that has something in it. This way it also changes the manifest that came
    // along.
    fs::rename(folder(from), folder(as.scope));
    Manifests(wiki.files()).write(as);
  }
  std::string body(const Scope& scope, std::string_view path) {
    // The newest version of the page in that scope, or "none", so that a page that is absent can
    // be compared like any other text.
    const auto page = store.read([&](db::Connection& db) { return pages::latest(db, scope, path); });
    return page ? page->body : "none";
  }
};

TEST_F(MovedFoldersTest, AProjectFollowsWhatAnotherMachineDidWithIt) {
  write("a.md", "text");
  projects::Project there = present();
  there.name = "tools";
  // follow_names() leaves the usual workspace its name, so only "tools" arrives.
  there.workspace_name = "home";  // as somebody writes who replaces a word in all files
  Manifests(wiki.files()).write(there);
  EXPECT_EQ(take_in_lost_projects(wiki), 1);
  EXPECT_EQ(present().name, "tools");
  EXPECT_EQ(present().workspace_name, "default");

  // To a workspace that is not known here, and back.
  const Scope home = project;
  there.scope.workspace = Uuid::generate();
  there.workspace_name = "client";
  // Place and name change at once. follow_move() sees to the place alone, and the settle_folder()
  // that follows it gives the name.
  there.name = "gear";
  arrive(home, there);
  EXPECT_EQ(take_in_lost_projects(wiki), 1);
  EXPECT_EQ(present().name, "gear");
  EXPECT_EQ(present().scope, there.scope);
  EXPECT_EQ(present().workspace_name, "client");
  // Not the usual workspace any more, so this time its new name is taken over, without any folder
  // moving.
  there.workspace_name = "customer";
  Manifests(wiki.files()).write(there);
  EXPECT_EQ(take_in_lost_projects(wiki), 1);
  EXPECT_EQ(present().workspace_name, "customer");
  EXPECT_EQ(body(there.scope, "a.md"), "text");
  there.scope = home;
  there.workspace_name = "default";
  arrive(present().scope, there);
  EXPECT_EQ(take_in_lost_projects(wiki), 1);
  EXPECT_EQ(present().scope, home);
  // Once database and folders agree, another round must find nothing to do.
  EXPECT_EQ(take_in_lost_projects(wiki), 0);
}

TEST_F(MovedFoldersTest, ProjectsThatSwappedTheirNamesDoSoHere) {
  const Scope all[] = {project, add_project("two"), add_project("three"), add_project("four")};
  const auto project_at = [&](const Scope& scope) {
    return store.read([&](db::Connection& db) { return *projects::get(db, scope.project); });
  };
  const auto say = [&](const Scope& scope, const std::string& name) {
    projects::Project there = project_at(scope);
    there.name = name;
    Manifests(wiki.files()).write(there);
  };
  const std::string first = present().name;
  // A ring of three, in which each wants a name that another still has. From whichever it starts,
  // renamings_for() goes from holder to holder until it is back at one it has, and follow_names()
  // renames them all in one write, with ids as names in between.
  say(all[0], "two");
  say(all[1], "three");
  say(all[2], first);
  take_in_lost_projects(wiki);
  EXPECT_EQ(project_at(all[0]).name + " " + project_at(all[1]).name + " " + project_at(all[2]).name, "two three " + first);
  // Here the chain ends at a holder that keeps its name. renamings_for() then returns just the one
  // renaming, which can't be done while the name is taken, and both stay as they were.
  say(all[2], "four");  // whose files say nothing else
  take_in_lost_projects(wiki);
  EXPECT_EQ(project_at(all[2]).name + " " + project_at(all[3]).name, first + " four");
}

TEST_F(MovedFoldersTest, AMoveToAWorkspaceThatBothMachinesMadeGetsToOurs) {
  write("a.md", "text");
  const Scope other = add_project("other");
  // Gives this machine a workspace "client" with an id of its own.
  move_project(wiki, store.read([&](db::Connection& db) { return *projects::get(db, other.project); }), "client", {},
               Doing::really);
  const auto client = store.read([](db::Connection& db) { return workspaces::find(db, "client"); });
  projects::Project there = present();
  // A second id for the same name. It is made later than ours, so share_workspace() keeps ours,
  // and follow_move() takes the files on from the folder that arrived to the one under our id.
  there.scope.workspace = Uuid::generate();
  there.workspace_name = "client";
  arrive(project, there);
  EXPECT_EQ(take_in_lost_projects(wiki), 1);
  EXPECT_EQ(present().scope, (Scope{*client, project.project}));
  EXPECT_EQ(body(present().scope, "a.md"), "text");
  EXPECT_TRUE(fs::exists(folder(present().scope) / "a.md"));
}

TEST_F(MovedFoldersTest, WhatAnEditorSavesWhereAProjectWasGetsToWhereItIs) {
  write("a.md", "text");
  const Scope former = project;
  move_project(wiki, present(), "client", {}, Doing::really);
  edit("new.md", "written late");
  edit("a.md", "changed late");
  // The manifest went along with the move, so this folder doesn't say whose it is. settle_folder()
  // asks for the successor of the old scope instead, and brings the files to it.
  EXPECT_TRUE(settle_folder(wiki, former));
  Reconciliation(wiki, false).run();
  const Scope now = present().scope;
  EXPECT_NE(now, former);
  EXPECT_EQ(body(now, "new.md"), "written late");
  // Both places have an a.md now. The one at the project's present place wins, and the late one is
  // kept under recovered/ rather than lost.
  EXPECT_EQ(body(now, "a.md"), "text");
  EXPECT_EQ(body(now, "recovered/a.md"), "changed late");
  EXPECT_FALSE(fs::exists(folder(former)));
}

// A pull from the operator's laptop, or `git checkout` of last week's files.
TEST_F(MovedFoldersTest, FilesOpenAClosedProjectOnlyWhereThereIsNobodyElse) {
  // A project with a name of its own, because follow_access() passes over those that are for all
  // and private profiles.
  project = add_project("payroll");
  write("a.md", "text");
  const auto say = [&](AccessMode mode) {
    projects::Project there = present();
    there.access_mode = mode;
    Manifests(wiki.files()).write(there);
    take_in_lost_projects(wiki);
    return present().access_mode;
  };
  EXPECT_EQ(say(AccessMode::restricted), AccessMode::restricted);
  EXPECT_EQ(say(AccessMode::open), AccessMode::open);
  // From now on the rest has an owner. Files may still close a project, but no longer open it, so
  // the last call gets restricted back.
  store.write("a proxy names people", [](db::Connection& db) { return give_rest_to(db, "user:root"); });
  EXPECT_EQ(say(AccessMode::restricted), AccessMode::restricted);
  EXPECT_EQ(say(AccessMode::open), AccessMode::restricted);
}

// Two machines have moved it, or somebody has copied it.
TEST_F(MovedFoldersTest, OfTwoFoldersTheOneInTheOlderWorkspaceHasAllPages) {
  // Copies the folder instead of moving it, so that two manifests name the same project. The page
  // called after the workspace exists in the copy alone and shows whether its files get through.
  // The second round must change nothing, or the project would wander between the folders.
  const auto copy_to = [&](const Uuid& workspace, const std::string& name) {
    projects::Project there = present();
    there.scope.workspace = workspace;
    there.workspace_name = name;
    fs::create_directories(folder(there.scope).parent_path());
    fs::copy(folder(present().scope), folder(there.scope), fs::copy_options::recursive);
    Manifests(wiki.files()).write(there);
    std::ofstream(folder(there.scope) / (name + ".md")) << name;
    EXPECT_EQ(take_in_lost_projects(wiki), 1);
    EXPECT_EQ(take_in_lost_projects(wiki), 0);
    Reconciliation(wiki, false).run();
    return there.scope;
  };
  write("a.md", "text");
  // An id made later is greater than the present workspace's, so the project stays and
  // bring_home() fetches what the copy has.
  copy_to(Uuid::generate(), "newer");
  EXPECT_EQ(present().scope, project);
  EXPECT_EQ(body(project, "newer.md"), "newer");
  // A default Uuid sorts before the present workspace's id, so this time the project moves to the
  // copy. The pages of its former folder must come along, among them newer.md from the first
  // round.
  const Scope older = copy_to(Uuid(), "older");
  EXPECT_EQ(present().scope, older);
  for (const char* path : {"a.md", "newer.md", "older.md"}) EXPECT_NE(body(older, path), "none") << path;
}

}  // namespace
}  // namespace orvane::wiki
