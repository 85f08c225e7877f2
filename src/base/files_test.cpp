/*
 * Checks the file functions against real files in a directory that the fixture holds for each
 * test, and the stripping of Windows prefixes on text alone. Most tests prepare files with replace
 * or append and then compare content, permissions or resolved paths.
 */
#include "base/files.h"

#include <gtest/gtest.h>

#include "base/mapped_file.h"
#include "base/test_directory.h"

namespace orvane {
namespace {

using std::filesystem::perms;

// `directory` must be declared before `path`, which is made from it. The canonical form matters
// where absolutize is compared: a link above the test directory would make the expected paths
// differ.
struct FilesTest : testing::Test {
  TestDirectory directory;
  const std::filesystem::path path = std::filesystem::canonical(directory.path());
};

TEST_F(FilesTest, AFileOfOneValueIsReadTrimmed) {
  // The byte 0xff occurs nowhere in UTF-8, so the last case yields nothing instead of a damaged
  // token.
  const std::pair<std::string, std::optional<std::string>> cases[] = {
      {"token\r\n", "token"}, {"\n", std::nullopt}, {"to\xffken", std::nullopt}};
  for (const auto& [content, value] : cases) {
    files::replace(path / "token", content);
    EXPECT_EQ(files::read_trimmed(path / "token"), value);
  }
  EXPECT_EQ(files::read_trimmed(path / "missing"), std::nullopt);
  EXPECT_EQ(files::read_trimmed(path), std::nullopt);
}

TEST_F(FilesTest, AMappedCopyOutlivesWhatIsDoneToTheFile) {
  files::replace(path / "model", "numbers");
  const auto copy = files::MappedFile::of_copy(path / "model");
  std::filesystem::resize_file(path / "model", 0);
  EXPECT_EQ(copy.content(), "numbers");
  // One entry means that neither the copy nor a temporary file of replace is left beside "model".
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(path), {}), 1);
}

TEST_F(FilesTest, AppendingIsPrivateAndFollowsNoLink) {
  const std::filesystem::path file = path / "logs" / "today";
  files::append(file, "one\n");
  files::append(file, "two\n");
  EXPECT_EQ(files::read(file), "one\ntwo\n");
  EXPECT_EQ(std::filesystem::status(file).permissions(), perms::owner_read | perms::owner_write);
  EXPECT_EQ(std::filesystem::status(path / "logs").permissions(), perms::owner_all);

  // The link leads to a file that append would accept under its own name, so the refusal is due to
  // the link alone.
  std::filesystem::create_symlink(file, path / "link");
  EXPECT_THROW(files::append(path / "link", "three\n"), std::system_error);
  EXPECT_EQ(files::read(file), "one\ntwo\n");
}

TEST_F(FilesTest, PathsBecomeAbsoluteAsFarAsTheyExist) {
  std::filesystem::create_directory(path / "real");
  std::filesystem::create_symlink(path / "real", path / "link");
  EXPECT_EQ(files::absolutize(path / "link"), path / "real");
  EXPECT_EQ(files::absolutize(path / "link" / "new"), path / "real" / "new");
  EXPECT_EQ(files::absolutize(path / "none" / "new"), path / "none" / "new");
  EXPECT_EQ(files::absolutize("none/new"), std::filesystem::current_path() / "none" / "new");
}

// The prefix counts in small letters too, but it stays where no server follows UNC or no backslash
// follows the drive's colon.
TEST(PathTextTest, OnlyAWholeVerbatimPrefixIsStripped) {
  const std::pair<std::string, std::string> cases[] = {
      {R"(\\?\c:\data)", R"(c:\data)"},
      {R"(\\?\unc\server\share)", R"(\\server\share)"},
      {R"(\\?\UNC)", R"(\\?\UNC)"},
      {R"(\\?\c:data)", R"(\\?\c:data)"},
      {R"(C:\data)", R"(C:\data)"},
  };
  for (const auto& [path, stripped] : cases) EXPECT_EQ(files::strip_verbatim_prefix(path), stripped);
}

}  // namespace
}  // namespace orvane
