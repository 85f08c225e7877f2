#include "cli/jail/surroundings.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

TEST(SurroundingsTest, ACheckoutIsTheSameWhereNothingIsAroundIt) {
  const TestDirectory directory;
  const fs::path home = directory.path() / "home", shop = home / "work/shop", tree = home / "second";
  files::replace(home / "work/.orvane.toml", "workspace = \"acme\"\n");
  files::replace(shop / ".git/config", "[remote \"origin\"]\n\turl = https://ann:hunter2@example.org/acme/shop.git\n[http]\n\textraHeader = hunter2\n");
  files::replace(shop / ".git/worktrees/second/commondir", "../..\n");
  files::replace(tree / ".git", "gitdir: " + (shop / ".git/worktrees/second").string() + "\n");
  for (const fs::path& visible : {shop / "src", tree}) {
    fs::create_directories(visible);
    const ProcessEnv env{{"ORVANE_HOME", home.string()}};
    const auto described = [&] {
      const auto repository = find_repository(visible);
      const auto marker = marker_of_checkout(visible, env);
      return repository ? repository->root.string() + " " + repository->metadata.string() + " " +
                              identity_by_remote(*repository).value_or(RepositoryIdentity()).text + " " + (marker ? marker->text.value_or("?") : "")
                        : "none";
    };
    const std::string outside = described();
    const json::Value surroundings = surroundings_of(visible, env);
    EXPECT_EQ(json::write(surroundings).find("hunter2"), std::string::npos);

    fs::rename(home, directory.path() / "hidden");
    fs::create_directories(visible);
    if (visible == tree) fs::copy(directory.path() / "hidden/second/.git", tree / ".git");
    EXPECT_NE(described(), outside);
    restore_surroundings(surroundings);
    EXPECT_EQ(described(), outside);
    fs::remove_all(home);
    fs::rename(directory.path() / "hidden", home);
  }
}

}  // namespace
}  // namespace orvane::cli::jail
