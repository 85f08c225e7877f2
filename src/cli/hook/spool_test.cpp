#include "cli/hook/spool.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <system_error>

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

TEST(SpoolTest, ATextThatWasCutWithinACharacterIsNoDamage) {
  const TestDirectory data;
  spool::add(data.path(), {.url = "http://127.0.0.1/hook", .body = R"({"prompt":"cut \ud83d"})"});
  const auto entry = spool::read(spool::list(data.path()).front());
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->body, R"({"prompt":"cut �"})");
}

TEST(SpoolTest, AFullDiskIsToldAndLeavesNothingBehind) {
  const TestDirectory data;
  rlimit limit{};
  ::getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit full{.rlim_cur = 100, .rlim_max = limit.rlim_max};
  const auto signal_handler = std::signal(SIGXFSZ, SIG_IGN);
  ::setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_THROW(spool::add(data.path(), {.url = "http://127.0.0.1/hook", .body = std::string(200, ' ')}),
               std::system_error);
  ::setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, signal_handler);
  EXPECT_TRUE(fs::is_empty(spool::directory(data.path())));
}

TEST(SpoolTest, TooManyOrTooLongEventsAreNotKept) {
  const TestDirectory data;
  const spool::Entry entry{.url = "http://127.0.0.1/hook", .body = "{}"};
  EXPECT_THROW(spool::add(data.path(), {.url = entry.url, .body = std::string(10'485'760, ' ')}),
               std::runtime_error);
  fs::create_directory(spool::directory(data.path()));
  for (int i = 1; i < 10'000; ++i)
    files::create_private_file(spool::directory(data.path()) / (std::to_string(i) + ".json"));
  EXPECT_EQ(spool::add(data.path(), entry), 10'000u);
  EXPECT_EQ(spool::add(data.path(), entry), std::nullopt);
  EXPECT_EQ(spool::count(data.path()), 10'000u);
}

}  // namespace
}  // namespace orvane::cli
