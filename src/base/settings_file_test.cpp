/*
 * Checks change_settings_file against real files, links, permissions and owners, with each test
 * working in a TestDirectory of its own. Small edit functions supply the new text. The tests then
 * read the disk again to see the text, the mode, the backup and the number of entries left behind.
 * Within a test the steps build on each other: later expectations rely on the files, backups and
 * counters of earlier ones, so their order matters.
 */
#include "base/settings_file.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/error.h"
#include "base/files.h"
#include "base/test_directory.h"

namespace orvane {
namespace {

namespace fs = std::filesystem;
using Outcome = SettingsChange::Outcome;
using testing::HasSubstr;

// An edit that ignores the old text, so it gives the same result however often it is called.
auto to(std::string text) {
  return [text](const std::string&) { return text; };
}

// The whole message, or an empty one.
template <class Body>
std::string failure(Body&& body) {
  // A body that throws nothing gives an empty text, in which no HasSubstr below finds its words. A
  // missing refusal therefore fails the test.
  try {
    body();
    return {};
  } catch (const std::exception& error) {
    return describe(error);
  }
}

// Counts the direct entries only, with links and folders among them. A backup or a leftover
// temporary file shows up as one more.
std::size_t files_in(const fs::path& directory) {
  return static_cast<std::size_t>(std::distance(fs::directory_iterator(directory), {}));
}

TEST(SettingsFileTest, TheRealFileIsReplacedAndItsOldTextKept) {
  const TestDirectory home;
  const fs::path link = home.path() / "settings.json";
  const fs::path real = home.path() / "dotfiles" / "agent.json";
  fs::create_directory(real.parent_path());
  fs::create_symlink("dotfiles/agent.json", link);

  // The link dangles at this point: its folder exists, its target does not. The file has to be
  // created at the target.
  EXPECT_EQ(change_settings_file(link, to("one")).outcome, Outcome::created);
  fs::permissions(real, fs::perms(0640));
  const SettingsChange second =
      change_settings_file(link, [](const std::string& old) { return old + " two"; });
  EXPECT_EQ(files::read(real), "one two");
  EXPECT_EQ(fs::status(real).permissions(), fs::perms(0640));
  EXPECT_TRUE(fs::is_symlink(link));
  // The backup is named after the link and lies beside it, not in dotfiles beside the real file.
  EXPECT_THAT(second.backup.string(), HasSubstr(link.string() + ".bak-"));
  EXPECT_EQ(files::read(second.backup), "one");
  EXPECT_THAT(second.line(link), testing::AllOf(HasSubstr("✓ updated "), HasSubstr("next to it")));

  // Another one in the same second takes another name.
  const SettingsChange third = change_settings_file(link, to("secret"), {.holds_secrets = true});
  EXPECT_EQ(files::read(second.backup), "one");
  // The 0640 set above would be kept for ordinary text; holds_secrets narrows it to 0600.
  EXPECT_EQ(fs::status(real).permissions(), fs::perms(0600));
  EXPECT_EQ(fs::status(third.backup).permissions(), fs::perms(0600));

  const auto before = files::fingerprint(real);
  const std::size_t files = files_in(home.path());
  EXPECT_EQ(change_settings_file(link, to("secret")).outcome, Outcome::unchanged);
  EXPECT_EQ(files::fingerprint(real), before);
  EXPECT_EQ(files_in(home.path()), files);

  const fs::path backups = home.path() / "backups" / "settings";
  const SettingsChange fourth = change_settings_file(link, to("x"), {.backups = backups});
  EXPECT_EQ(fourth.backup.parent_path(), backups);
  EXPECT_EQ(files::read(fourth.backup), "secret");
  // The one new entry is the folder "backups", made together with its subfolder. A backup beside
  // the link would make it two.
  EXPECT_EQ(files_in(home.path()), files + 1);
}

TEST(SettingsFileTest, NewFoldersBelongToTheOwnerOfTheHome) {
  if (::geteuid() != 0) GTEST_SKIP() << "only root works in the homes of others";
  constexpr uid_t somebody = 12345;
  const TestDirectory home;
  ASSERT_EQ(::chown(home.path().c_str(), somebody, somebody), 0);
  // Neither .agent nor .agent/settings exists yet, so both folders and the file are made by root
  // and must be handed over.
  change_settings_file(home.path() / ".agent/settings/hooks.json", to("{}"));
  for (const char* name : {".agent", ".agent/settings", ".agent/settings/hooks.json"}) {
    struct stat status {};
    ASSERT_EQ(::stat((home.path() / name).c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, somebody) << name;
  }
}

TEST(SettingsFileTest, RefusesAndLeavesTheFileAlone) {
  const TestDirectory home;
  const fs::path file = home.path() / "checkout" / "settings.json";
  fs::create_directory(file.parent_path());
  files::replace(file, "0");
  // Somebody else writes to it while we think.
  int rivals = 0;
  // The counter is shared by all edits made here, the limit is each one's own. With a limit of 1,
  // the first call reads "0" and writes "1" behind the caller's back, so its "0 ours" is dropped;
  // the second call reads "1", writes nothing and gives "1 ours".
  const auto with_rivals = [&](int most) {
    return [&, most](const std::string& old) {
      if (++rivals <= most) files::replace(file, std::to_string(rivals));
      return old + " ours";
    };
  };
  EXPECT_EQ(change_settings_file(file, with_rivals(1)).outcome, SettingsChange::Outcome::updated);
  EXPECT_EQ(files::read(file), "1 ours");
  EXPECT_THAT(failure([&] { change_settings_file(file, with_rivals(99)); }),
              HasSubstr("changed by somebody else"));
  // After giving up, the file still holds what the last rival wrote.
  EXPECT_EQ(files::read(file), std::to_string(rivals));
  EXPECT_EQ(files_in(file.parent_path()), 2u);  // with the backup of "1"

  files::replace(home.path() / ".bashrc", "shell");
  const fs::path link = file.parent_path() / "AGENTS.md";
  fs::create_symlink("../.bashrc", link);
  EXPECT_THAT(failure([&] { change_settings_file(link, to("x"), {.within = file.parent_path()}); }),
              HasSubstr("outside"));
  EXPECT_EQ(files::read(home.path() / ".bashrc"), "shell");

  // A checkout need not be named. Its own folder may be such a link.
  fs::create_directories(home.path() / "clone/.git");
  // The target is a checkout too, yet it still counts as outside of the clone.
  fs::create_directories(home.path() / "other/.git");
  fs::create_symlink("../other", home.path() / "clone/.claude");
  fs::create_symlink("../.profile", home.path() / "clone/mcp.json");
  for (const char* name : {"clone/.claude/settings.json", "clone/mcp.json"})
    EXPECT_THAT(failure([&] { change_settings_file(home.path() / name, to("x")); }), HasSubstr("outside")) << name;
  // This link dangled, so following it would have created a file outside of the checkout.
  EXPECT_FALSE(fs::exists(home.path() / ".profile"));

  const fs::path loop = home.path() / "loop";
  fs::create_symlink("loop", loop);
  EXPECT_THAT(failure([&] { change_settings_file(loop, to("x")); }), HasSubstr("deeper than 40"));
  // The byte e9 opens a sequence of three bytes in UTF-8, but the text ends there. The edit
  // ignores the old text, so the refusal must come from reading it.
  files::replace(file, "caf\xe9");
  EXPECT_THAT(failure([&] { change_settings_file(file, to("x")); }), HasSubstr("not UTF-8"));
  const fs::path pipe = home.path() / "pipe";
  // Opening a pipe that has no writer normally blocks, so without a check of the file's kind the
  // test would hang here.
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_THAT(failure([&] { read_settings_file(pipe); }), HasSubstr("no ordinary file"));
}

}  // namespace
}  // namespace orvane
