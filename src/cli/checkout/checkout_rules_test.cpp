/*
 * Runs tool calls against real files in a temporary home and compares the name of the disposition
 * that comes out. The fixture's judge() turns a tool name and one input member into a payload, has
 * capture derive its reach, and asks CheckoutRules about it. Each call builds a new CheckoutRules,
 * so markers that a test rewrites between calls are read afresh and nothing remembered of the disk
 * gets in the way.
 */
#include "cli/checkout/checkout_rules.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Two checkouts in a home. One excludes files, the agent works in the other.
class CheckoutRulesTest : public testing::Test {
 protected:
  // The link in `api` leads into the excluded folder of `other`, so a path that stays within `api`
  // by its text can still reach a protected file.
  CheckoutRulesTest() {
    mark(other, "[capture]\nignore_paths = [\"secret\", \"**/*.pem\"]\n");
    for (const char* file : {"api/notes.md", "other/secret/key", "other/notes.md", "plain/a.txt"})
      files::replace(home / file, "text");
    fs::create_directory_symlink(other / "secret", api / "link");
  }

  static void mark(const fs::path& directory, std::string_view marker) {
    files::replace(directory / ".orvane.toml", marker);
  }

  std::string judge(const char* tool, const char* member, std::string_view value,
                    const fs::path& directory) const {
    const json::Value payload = {
        {"tool_name", tool},
        {"tool_input", {{member, text::replace_all(std::string(value), "HOME", home.native())}}}};
    const ProcessEnv env = {{"HOME", home.native()}};
    return std::string(record::name(
        CheckoutRules(directory, env)
            .judge(capture::reach_of_tool_call(AgentKind::claude_code, payload, directory.native(),
                                               home.native()))
            .disposition));
  }
  std::string after(std::string_view command) const { return judge("Bash", "command", command, api); }

  const TestDirectory place;
  // Without links in it, so that paths found by resolving a link start with the same text; it has
  // to be declared after `place` and before the two folders made from it.
  const fs::path home = fs::canonical(place.path());
  const fs::path api = home / "api";
  const fs::path other = home / "other";
};

TEST_F(CheckoutRulesTest, ACheckoutProtectsItsFilesFromAgentsElsewhere) {
  const std::pair<const char*, const char*> cases[] = {
      {"cat notes.md", "keep"},
      {"cat ../other/notes.md", "keep"},
      {"cat ../other/secret/key", "drop"},
      {"cat ~/other/secret/key", "drop"},
      {"cat HOME/*/secret/key", "drop"},
      {"cat link/key", "drop"},
      {"cat l*k/key", "drop"},
      {"cat ../other/new.pem", "drop"},
      {"rg password ~/other", "drop"},
      {"rg password HOME", "drop"},
      {"rg password .", "keep"},
      {"python3 <<X\nopen('../other/secret/key')\nX", "drop"},
  };
  for (const auto& [command, disposition] : cases) EXPECT_EQ(after(command), disposition) << command;
  EXPECT_EQ(judge("Read", "file_path", "HOME/other/secret/key", api), "drop");
  EXPECT_EQ(judge("Grep", "path", "HOME/other", api), "drop");
  EXPECT_EQ(judge("Read", "file_path", "HOME/plain/a.txt", api), "keep");
  // Nobody can tell where `$x` leads, and the home has neither a marker nor a repository. So the
  // folders below are searched, `other` turns up, and its rules allow no more than the metadata.
  EXPECT_EQ(judge("Bash", "command", "x=secret; cat other/$x/key", home), "metadata-only");
  EXPECT_EQ(judge("Bash", "command", "cat other/notes.md", home), "keep");
}

TEST_F(CheckoutRulesTest, TheNearestMarkerDecides) {
  mark(home, "[capture]\nignore_paths = [\"plain\"]\n");
  mark(other / "part", "project = \"part\"\n");
  EXPECT_EQ(judge("Read", "file_path", "key.pem", other), "drop");
  EXPECT_EQ(judge("Read", "file_path", "key.pem", other / "part"), "keep");
  EXPECT_EQ(judge("Read", "file_path", "../plain/a.txt", api), "drop");
  EXPECT_EQ(judge("Read", "file_path", "notes.md", api), "keep");
}

TEST_F(CheckoutRulesTest, RulesThatCannotBeReadLetNoContentOut) {
  for (const char* marker : {"[capture]\nignore_paths = \"secret\"\n", "[capture]\nignore = []\n",
                             "[capture\n", "ignore_paths = [\"secret\"]\n", "[Capture]\nignore_paths = []\n",
                             "[capture]\nignore_paths = [\"../x\"]\n"}) {
    mark(api, marker);
    EXPECT_EQ(after("cat notes.md"), "metadata-only") << marker;
  }
  mark(api, "project = \"api\"\n");
  EXPECT_EQ(after("cat notes.md"), "keep");

  // A link that leads nowhere, to a directory or to a device without end is still a marker whose
  // rules can't be read, not a missing one.
  for (const char* target : {"/nowhere", "/", "/dev/zero"}) {
    fs::remove(api / ".orvane.toml");
    fs::create_symlink(target, api / ".orvane.toml");
    EXPECT_EQ(after("cat notes.md"), "metadata-only") << target;
  }
}

// The byte e9 by itself is no UTF-8, so the folder is told with U+FFFD in its place. Both the
// working directory and an absolute path have to find the rules on disk all the same.
TEST_F(CheckoutRulesTest, AFolderWhoseNameIsNoTextHasItsRules) {
  const fs::path odd = home / "caf\xe9";
  mark(odd, "[capture]\nignore_paths = [\"secret\"]\n");
  const fs::path told = home / "caf\uFFFD";
  EXPECT_EQ(judge("Read", "file_path", "secret/key", told), "drop");
  EXPECT_EQ(judge("Read", "file_path", (told / "secret/key").native(), told), "drop");
  EXPECT_EQ(judge("Read", "file_path", "notes.md", told), "keep");
}

}  // namespace
}  // namespace orvane::cli
