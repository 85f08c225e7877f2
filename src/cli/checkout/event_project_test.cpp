/*
 * Checks on real folders what find_event_project makes of markers and repositories, and how that
 * looks in a query. The fixture builds two small repositories, `api` and `other`, out of nothing
 * but a .git/config, so no git is run. Tests write a marker into `api` with `mark` and compare the
 * resulting fields or query text. Further repositories, such as a submodule and a working tree of
 * a bare one, are laid out by hand where a test needs them.
 */
#include "cli/checkout/event_project.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/text.h"
#include "base/url.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

class EventProjectTest : public testing::Test {
 protected:
  EventProjectTest() {
    // The owner is written "Acme" in the remote, while the tests expect "acme" in the identity.
    for (const char* name : {"api", "other"})
      files::replace(home / name / ".git/config",
                     std::string("[remote \"origin\"]\n\turl = git@host.org:Acme/") + name + ".git\n");
    // Serves as the agent's directory, from which relative files are resolved.
    fs::create_directories(home / "api/src");
  }

  void mark(std::string_view marker) { files::replace(home / "api/.orvane.toml", marker); }
  EventProject found(const std::optional<std::string>& strategy = {}) const {
    return find_event_project(home / "api", strategy, env);
  }
  // Without the directory, and without what nobody knows before.
  std::string query() const {
    // The id depends on the file system, so no fixed text could be expected for it.
    EventProject project = found();
    project.repository_id.reset();
    const std::string all = project_query(home / "api", project);
    // The first "&" opens "cwd", so the search from 1 finds the start of the second part, and the
    // cut drops the directory.
    return all.substr(all.find('&', 1));
  }

  const TestDirectory place;
  // Resolved because the temporary folder may lie behind a symbolic link. The members are
  // initialized in this order, and each needs the one before: `home` the place, `env` the home.
  const fs::path home = fs::canonical(place.path());
  const ProcessEnv env = {{"HOME", home.native()}};
};

TEST_F(EventProjectTest, MarkersCountMoreThanRemotes) {
  const std::string remote = "&identity=host.org%2Facme%2Fapi&identity_src=git_remote&identity_style=";
  const std::string root = "&repository=" + percent_encode((home / "api").native());
  EXPECT_EQ(query(), remote + "path" + root);
  // A case replaces the whole marker. `root` is expected only where no project is named, and no
  // case expects an origin, since all without a project have an identity. Aliases bring the
  // remote's identity back beside a project, and without one, or as a number, they are "invalid".
  const std::pair<const char*, std::string> cases[] = {
      {"workspace = \"a b\"\nidentity_style = \"host_path\"\n", "&workspace=a%20b" + remote + "host_path" + root},
      {"project = \"x\"\n", "&project=x&project_src=marker"},
      {"identity = \"Acme/X\"\n", "&identity=acme%2Fx&identity_src=explicit" + root},
      {"project = \"x\"\naliases = [\"y\"]\n",
       "&project=x&project_src=marker" + remote + "path&aliases=%5B%22y%22%5D"},
      {"aliases = [\"y\"]\n", remote + "path" + root + "&aliases=invalid"},
      {"project = \"x\"\naliases = 5\n", "&project=x&project_src=marker" + remote + "path&aliases=invalid"},
      {"default_global = true\n", remote + "path" + root + "&default_global=true"},
  };
  for (const auto& [marker, expected] : cases) {
    mark(marker);
    EXPECT_EQ(query(), expected) << marker;
  }
}

TEST_F(EventProjectTest, ARepositoryIsKnownWhateverItsFolderIsCalled) {
  const auto id = found().repository_id;
  ASSERT_TRUE(id);
  // The same folder under a new name must keep its id, though its path has changed; a second
  // repository must have another.
  fs::rename(home / "api", home / "engine");
  EXPECT_EQ(find_event_project(home / "engine", {}, env).repository_id, id);
  EXPECT_NE(find_event_project(home / "other", {}, env).repository_id, id);
}

TEST_F(EventProjectTest, ARepositoryMayGiveTheProjectItsName) {
  EXPECT_EQ(found("repo-root").project, "api");
  EXPECT_EQ(found("repo-root").project_src, "repo-root");
  // The marker's strategy beats the one that is passed in, so the folder's name is no longer used.
  mark("project_strategy = \"basename\"\n");
  EXPECT_EQ(found("repo-root").project, std::nullopt);
}

TEST_F(EventProjectTest, ASubmoduleIsNamedByItsOwnFolder) {
  const auto named = [&](const char* directory) {
    return find_event_project(home / directory, "repo-root", env).project;
  };
  // From app/libs/one the path leads to app/.git/modules/libs/one, and the worktree entry there
  // leads four folders up to `app` and back down. The name must be "one", not "app".
  files::replace(home / "app/libs/one/.git", "gitdir: ../../.git/modules/libs/one\n");
  files::replace(home / "app/.git/modules/libs/one/config",
                 "[core]\n\tworktree = ../../../../libs/one\n");
  EXPECT_EQ(named("app/libs/one"), "one");
  // Here commondir leads from bare.git/worktrees/tree to bare.git itself. A bare repository has no
  // main folder that could give a name.
  files::replace(home / "tree/.git", "gitdir: ../bare.git/worktrees/tree\n");
  files::replace(home / "bare.git/worktrees/tree/commondir", "../..\n");
  files::replace(home / "bare.git/config", "[core]\n\tbare = true\n");
  EXPECT_EQ(named("tree"), std::nullopt);
}

TEST_F(EventProjectTest, WorkOnAnotherCheckoutBelongsThere) {
  // An empty name stands for no other checkout.
  const auto checkout = [&](std::vector<std::string> files) {
    return checkout_of_files(files, home / "api/src", env).value_or("").filename();
  };
  // With its own marker, this folder counts as a checkout apart from the repository around it.
  files::replace(home / "other/part/.orvane.toml", "project = \"part\"\n");
  EXPECT_EQ(checkout({"a.cpp", "../b.cpp"}), "");
  // Neither `new` nor `deep` exists, so the search has to climb to `other`.
  EXPECT_EQ(checkout({home / "other/new/deep/a.cpp"}), "other");
  EXPECT_EQ(checkout({"../../other/a.cpp", home / "other/b.cpp"}), "other");
  EXPECT_EQ(checkout({"../../other/part/a.cpp"}), "part");
  EXPECT_EQ(checkout({"../../other/a.cpp", "a.cpp"}), "");
  // The home has no repository and no marker, so the file belongs to no checkout.
  EXPECT_EQ(checkout({home / "notes.txt"}), "");
}

TEST_F(EventProjectTest, TextsForAgentsFollowTheMarker) {
  EXPECT_EQ(context_settings_query(found(), "inject_on_session_start"), "");
  // The same key stands before and below [recovery] with opposite values, to show that both are
  // told apart. `consume` and the result limit are missing on purpose: one is expected as "1", the
  // other as empty.
  mark("contribute = \"Off\"\nmin_relevance = 0.3\ninject_on_session_start = true\nmax_chars = 900\n"
       "deliver_on_session_start = false\n[recovery]\ndeliver_on_session_start = true\n");
  const std::string query = context_settings_query(found(), "inject_on_session_start");
  EXPECT_TRUE(query.starts_with("&checkout=%2F")) << query;
  EXPECT_EQ(query.substr(query.find('&', 1)),
            "&profile_contribute=0&profile_consume=1&default_result_limit=&min_relevance=0.3"
            "&handoff=0&recovery=1&briefing=true&briefing_budget=900");
}

}  // namespace
}  // namespace orvane::cli
