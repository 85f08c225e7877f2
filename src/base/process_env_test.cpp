/*
 * Checks how variables are looked up, trimmed and turned into flags and directories. The lookups
 * run on lists written out here; only the capture test changes the real environment, and it
 * removes its variable before checking the copy.
 */
#include "base/process_env.h"

#include <gtest/gtest.h>

#include "base/user_directories.h"

namespace orvane {
namespace {

TEST(ProcessEnvTest, NamesAreFoundInAnyCaseUnlessTwoDifferOnlyInIt) {
  // The exact PATH must win although "path" stands before it in the list.
  const ProcessEnv env{{"orvane_language", "pt-BR"}, {"path", "mine"}, {"PATH", "/bin"}};
  EXPECT_EQ(env.var("ORVANE_LANGUAGE"), "pt-BR");
  EXPECT_EQ(env.var("PATH"), "/bin");
  EXPECT_EQ(env.var("ORVANE_LANG"), std::nullopt);
}

TEST(ProcessEnvTest, TextsAreTrimmedAndBlankOnesAreNone) {
  const ProcessEnv env{
      {"BLANK", " \t"}, {"RAW", "\xff"}, {"KEY", "\u00a0 secret\n"}, {"ON", " Yes "}};
  EXPECT_EQ(env.text("BLANK"), std::nullopt);
  // A lone 0xff byte is not valid UTF-8, so `text` gives none while `var` hands out the raw bytes.
  EXPECT_EQ(env.text("RAW"), std::nullopt);
  EXPECT_EQ(env.var("RAW"), "\xff");
  EXPECT_EQ(env.first_text({"NONE", "BLANK", "RAW", "KEY", "ON"}), "secret");
  EXPECT_TRUE(env.flag("ON"));
  EXPECT_FALSE(env.flag("KEY"));
  EXPECT_FALSE(env.flag("NONE"));
}

TEST(ProcessEnvTest, TheHomeIsTheFirstThatIsNamed) {
  EXPECT_EQ((ProcessEnv{{"HOME", "/home/ana"}, {"ORVANE_HOME", "/srv/ana"}}.home()), "/srv/ana");
  EXPECT_EQ((ProcessEnv{{"HOME", "/home/ana "}, {"ORVANE_HOME", "  "}}.home()), "/home/ana");
  EXPECT_EQ((ProcessEnv{{"HOME", "~"}}.home()), account_home()) << "it would be another one in each folder";
  EXPECT_EQ(ProcessEnv{}.home(), account_home());
}

TEST(ProcessEnvTest, ACaptureSeesTheProcess) {
  ::setenv("ORVANE_TEST_VARIABLE", "a=b", 1);
  const ProcessEnv env = ProcessEnv::capture();
  ::unsetenv("ORVANE_TEST_VARIABLE");
  EXPECT_EQ(env.var("ORVANE_TEST_VARIABLE"), "a=b");
}

TEST(UserDirectoriesTest, DataLivesWhereTheSystemWantsIt) {
  EXPECT_EQ(default_data_dir({{"XDG_DATA_HOME", "/data"}, {"HOME", "/home/ana"}}), "/data/orvane");
  // A relative XDG_DATA_HOME is passed over and HOME decides.
  EXPECT_EQ(default_data_dir({{"XDG_DATA_HOME", "data"}, {"HOME", "/home/ana"}}),
            "/home/ana/.local/share/orvane");
  // A relative HOME is passed over too, which leaves the account's own directory.
  EXPECT_EQ(default_data_dir({{"HOME", "ana"}}), *account_home() / ".local/share/orvane");
}

}  // namespace
}  // namespace orvane
