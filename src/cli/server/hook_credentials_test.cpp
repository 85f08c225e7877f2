/*
 * Checks that a failed write leaves both hook files in step.
 */
#include "cli/server/hook_credentials.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

TEST(HookCredentialsTest, BothFilesChangeOrNone) {
  const TestDirectory directory;
  const auto header = directory.path() / "auth-header";
  write_hook_credentials(directory.path(), "one");
  EXPECT_EQ(read_hook_token(directory.path()), "one");
  EXPECT_EQ(files::read(header), "Authorization: Bearer one\n");

  // A directory in the token's place makes the second replacement fail, when the header already
  // says "two". The header must then be back at "one".
  std::filesystem::remove(directory.path() / "auth-token");
  std::filesystem::create_directory(directory.path() / "auth-token");  // can't be replaced
  EXPECT_THROW(write_hook_credentials(directory.path(), "two"), std::system_error);
  EXPECT_EQ(files::read(header), "Authorization: Bearer one\n");
}

}  // namespace
}  // namespace orvane::cli
