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

const std::string server = "http://127.0.0.1:49374";

fs::path only_queue(const TestDirectory& data) { return spool::queues(data.path()).at(0); }

TEST(SpoolTest, AnEventIsAFileThatOnlyItsOwnerCanRead) {
  const TestDirectory data;
  const std::string url = server + "/hook?event=stop";
  EXPECT_EQ(spool::add(data.path(), {.url = url, .body = "{}", .token = "secret"}).events, 1u);
  EXPECT_EQ(spool::add(data.path(), {.url = url + "&ingest_key=k", .body = "{}"}).events, 2u);

  const fs::path queue = only_queue(data);
  EXPECT_EQ(queue, spool::queue(data.path(), server, ""));
  EXPECT_EQ(fs::status(queue).permissions(), fs::perms::owner_all);
  for (const fs::directory_entry& file : fs::directory_iterator(queue)) {
    EXPECT_EQ(file.status().permissions(), fs::perms::owner_read | fs::perms::owner_write);
    const auto entry = record::from_json<spool::Entry>(json::parse(files::read(file.path())));
    EXPECT_TRUE(entry.url.starts_with(url + "&ingest_key=")) << entry.url;
    EXPECT_EQ(entry.url.ends_with("=k"), !entry.token) << entry.url;
  }
}

TEST(SpoolTest, ATextThatWasCutWithinACharacterIsNoDamage) {
  const TestDirectory data;
  spool::add(data.path(), {.url = "http://127.0.0.1/hook", .body = R"({"prompt":"cut \ud83d"})"});
  const auto entry = spool::read(spool::list(only_queue(data)).front());
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->body, R"({"prompt":"cut �"})");
}

TEST(SpoolTest, WhatHasToWaitIsCleaned) {
  const TestDirectory data;
  const std::string secret = "Xy7pq" + std::string("Kd93Lm");
  const auto add = [&] {
    const json::Object payload = {{"session_id", secret + "1"}, {"cwd", "/home/ana/.ssh"}, {"prompt", "the password is " + secret},
                                  {"tool_input", {{"password", secret}, {"command", "ls"}}}};
    spool::add(data.path(), {.url = server + "/hook", .body = json::write(payload)});
  };
  for (int time = 0; time < 2; ++time) {
    add();
    spool::clean(only_queue(data), Sanitizer());
    for (const fs::path& file : spool::list(only_queue(data)))
      EXPECT_EQ(spool::read(file)->body, R"({"session_id":")" + secret + R"(1","cwd":"/home/ana/.ssh",)"
                                         R"("prompt":"the password is [REDACTED:password]",)"
                                         R"("tool_input":{"password":"[REDACTED:secret]","command":"ls"}})");
  }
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
  EXPECT_TRUE(fs::is_empty(only_queue(data)));
}

TEST(SpoolTest, TooManyOrTooLongEventsAreNotKept) {
  const TestDirectory data;
  const spool::Entry entry{.url = server + "/hook", .body = "{}"};
  EXPECT_THROW(spool::add(data.path(), {.url = entry.url, .body = std::string(10'485'760, ' ')}),
               std::runtime_error);
  const fs::path queue = spool::queue(data.path(), server, "");
  fs::create_directories(queue);
  for (int i = 1; i < 10'000; ++i) files::create_private_file(queue / (std::to_string(i) + ".json"));
  EXPECT_EQ(spool::add(data.path(), entry).events, 10'000u);
  EXPECT_THROW(spool::add(data.path(), entry), std::runtime_error);
  EXPECT_EQ(spool::add(data.path(), {.url = "https://example.org/hook", .body = "{}"}).events, 1u)
      << "one server's events take no room from another";
  EXPECT_EQ(spool::count(data.path()), 10'001u);
}

TEST(SpoolTest, AnEventIsGivenUpWhenItsServerHasFailedOnSevenDays) {
  const TestDirectory data;
  const fs::path queue = spool::queue(data.path(), server, "");
  const fs::path old = queue / "1700000000000-1.json";
  const auto fail_on = [&](int days) {
    json::Array times;
    for (int day = 0; day < days; ++day) times.push_back(1'700'000'000'001 + day * 86'400'000ll);
    files::replace(queue / ".failures", json::write(times));
    return spool::note_failure(queue);
  };
  files::replace(old, "{}");
  EXPECT_EQ(fail_on(0), 0u) << "years may have passed, but nobody has tried";
  EXPECT_EQ(fail_on(5), 0u);
  spool::add(data.path(), {.url = server + "/hook", .body = "{}"});
  EXPECT_EQ(fail_on(6), 1u);
  EXPECT_FALSE(fs::exists(old));
  EXPECT_EQ(spool::waiting_in(queue).events, 1u) << "the new one has its week before it";
  fs::remove_all(queue);
  EXPECT_EQ(spool::note_failure(queue), 0u);
  EXPECT_FALSE(fs::exists(queue)) << "removed while its server was tried";
}

}  // namespace
}  // namespace orvane::cli
