#include "cli/hook/spool.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

TEST(SpoolTest, AnEventIsAFileThatOnlyItsOwnerCanRead) {
  const TestDirectory data;
  const std::string url = "http://127.0.0.1:49374/hook?event=stop";
  EXPECT_EQ(spool::add(data.path(), {.url = url, .body = "{}", .token = "secret"}), 1u);
  EXPECT_EQ(spool::add(data.path(), {.url = url + "&ingest_key=k", .body = "{}"}), 2u);

  const fs::path spool = spool::directory(data.path());
  EXPECT_EQ(fs::status(spool).permissions(), fs::perms::owner_all);
  for (const fs::directory_entry& file : fs::directory_iterator(spool)) {
    EXPECT_EQ(file.status().permissions(), fs::perms::owner_read | fs::perms::owner_write);
    const auto entry = record::from_json<spool::Entry>(json::parse(files::read(file.path())));
    EXPECT_TRUE(entry.url.starts_with(url + "&ingest_key=")) << entry.url;
    EXPECT_EQ(entry.url.ends_with("=k"), !entry.token) << entry.url;
  }
}

}  // namespace
}  // namespace orvane::cli
