/*
 * Checks which workspace and project a directory is given, as "workspace/project" or "none", from
 * small trees of `.git` metadata and markers written by hand. No git runs here: a few lines of
 * config are enough for a repository. project_of() creates the directory it is asked about, so a
 * test writes only the files that matter to it.
 */
#include "cli/checkout/checkout.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "cli/checkout/event_project.h"

namespace orvane::cli {
namespace {

struct CheckoutTest : testing::Test {
  const TestDirectory directory;
  const std::filesystem::path home = directory.path();

  void write(const std::string& file, std::string_view text) { files::replace(home / file, text); }
  std::string project_of(const std::string& place, ProcessEnv env) const {
    std::filesystem::create_directories(home / place);
    const auto names = project_of_checkout(home / place, env);
    return names ? fmt::format("{}/{}", names->workspace, names->project) : "none";
  }
  // Makes the temporary directory the home, so that markers between it and the place count.
  std::string project_of(const std::string& place) const {
    return project_of(place, {{"ORVANE_HOME", home.string()}});
  }
};

TEST_F(CheckoutTest, ARepositoryIsNamedByItsRemote) {
  std::filesystem::create_directories(home / "plain");
  EXPECT_EQ(project_of("plain"), "none");

  write("src/api copy/.git/config", "[core]\n\tbare = false\n");
  EXPECT_EQ(project_of("src/api copy"), "default/api copy");
  // With both remotes there, `upstream` wins over `origin`: the name comes from Acme/API in lower
  // case, not from ana/fork. Before, without a remote, it was the folder's own name.
  write("src/api copy/.git/config",
        "[remote \"origin\"]\n\turl = git@host:ana/fork.git\n[branch \"main\"]\n"
        "[remote \"upstream\"]\n\tfetch = +refs\n\turl = https://host/Acme/API.git\n");
  EXPECT_EQ(project_of("src/api copy/lib/core"), "default/acme-api");

  // A second working tree.
  write("other/.git", "gitdir: ../src/api copy/.git/worktrees/other\n");
  // Taken from the folder worktrees/other, `../..` leads back to `.git`, whose config has the
  // remotes. So both trees get one name.
  write("src/api copy/.git/worktrees/other/commondir", "../..\n");
  EXPECT_EQ(project_of("other"), "default/acme-api");
}

// Reading such a file to its end would never return. What can't be read counts as not there, and
// the folder's name is left.
TEST_F(CheckoutTest, MetadataMayBeALinkToADeviceThatNeverEnds) {
  for (const char* name : {"config", "commondir"}) {
    const std::string folder = fmt::format("unpacked-{}", name);
    std::filesystem::create_directories(home / folder / ".git");
    std::filesystem::create_symlink("/dev/zero", home / folder / ".git" / name);
    EXPECT_EQ(project_of(folder), "default/" + folder);
  }
}

TEST_F(CheckoutTest, AMarkerDecidesOtherwise) {
  write("work/api/.git/config", "[remote \"origin\"]\n\turl = git@host:acme/api.git\n");
  const struct {
    const char *marker, *project;
  } cases[] = {
      {"workspace = \"acme\" # ours\nproject = \"billing\"\n", "acme/billing"},
      {"workspace = \"acme\"\nproject = 'billing'\n", "acme/billing"},
      {"identity_style = \"host_path\"\n", "default/lib"},
      {"identity = \"x\"\nproject_strategy = \"repo-root\"\n", "default/api"},
      {"[capture]\nignore_paths = [\"secret/**\"]\n", "outer/acme-api"},
  };
  // The outer marker gives its workspace only in the last case, where the inner one has nothing
  // but [capture]. One that says how to name the project gets `default` instead.
  write("work/.orvane.toml", "workspace = \"outer\"\n");
  for (const auto& [marker, project] : cases) {
    write("work/api/.orvane.toml", marker);
    EXPECT_EQ(project_of("work/api/lib"), project) << marker;
  }
  EXPECT_EQ(project_of("work/api", {{"ORVANE_HOME", home.string()}, {"ORVANE_IGNORE_MARKER", "1"}}),
            "default/acme-api");
  // Outside the home, what stands above the repository is somebody else's.
  EXPECT_EQ(project_of("work/api", {{"ORVANE_HOME", "/nowhere"}}), "default/acme-api");
}

// The directory lies outside this home and has no repository. The marker alone makes it a project,
// named by its folder, where one without either would be "none".
TEST_F(CheckoutTest, AMarkerInTheHomeSpeaksForDirectoriesWithoutOne) {
  write("home/.orvane.toml", "workspace = \"ana\"\n");
  write("elsewhere/notes/a.md", "");
  EXPECT_EQ(project_of("elsewhere/notes", {{"ORVANE_HOME", (home / "home").string()}}),
            "ana/notes");
}

// The marker is found by the path in ORVANE_SCOPE_CWD, whereas the project is still named by the
// directory that was asked about: `api`, not `work`.
TEST_F(CheckoutTest, AContainerSeesTheDirectoryAtAnotherPath) {
  write("work/.orvane.toml", "workspace = \"acme\"\n");
  const ProcessEnv env = {{"ORVANE_HOME", home.string()},
                          {"ORVANE_SCOPE_CWD", (home / "work").string()}};
  EXPECT_EQ(project_of("outside/api", env), "acme/api");
}

}  // namespace
}  // namespace orvane::cli
