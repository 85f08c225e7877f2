/*
 * Checks that calls noted by many threads at once are all found again, and that a note which names
 * no call makes every call count as hidden. The questions are put as the notification that an
 * agent would get.
 */
#include "cli/hook/hidden_calls.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "base/files.h"
#include "base/test_directory.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli {
namespace {

// Makes a new object for each question, as the constructor is what reads the file.
bool is_hidden(const TestDirectory& data, std::string_view session, const std::string& call) {
  return HiddenCalls(data.path(), session)
      .are_told_in("<task-notification><tool-use-id>" + call + "</tool-use-id> text </task-notification>");
}

TEST(HiddenCallsTest, NoneIsForgottenHoweverManyThereAre) {
  const TestDirectory data;
  std::vector<std::jthread> hooks;
  for (int hook = 0; hook < 8; ++hook)
    hooks.emplace_back([&, hook] {
      for (int i = 0; i < 100; ++i) {
        HiddenCalls(data.path(), "s").add(std::to_string(hook) + "-" + std::to_string(i));
        HiddenCalls(data.path(), "other " + std::to_string(hook * 100 + i)).add("x");
      }
    });
  // Joins the threads, so that all 800 calls are written before the first is looked for.
  hooks.clear();
  for (int hook = 0; hook < 8; ++hook)
    for (int i = 0; i < 100; ++i)
      ASSERT_TRUE(is_hidden(data, "s", std::to_string(hook) + "-" + std::to_string(i))) << hook << " " << i;
  EXPECT_FALSE(is_hidden(data, "s", "1-1000"));
  EXPECT_FALSE(is_hidden(data, "new", "x"));
}

TEST(HiddenCallsTest, WhatIsNotKnownForSureIsHidden) {
  const TestDirectory data;
  const auto note = cursor_path(data.path() / "hook-state" / "hidden-calls", "s");
  files::replace(note, R"(["a","b"])");  // of an earlier version
  EXPECT_TRUE(is_hidden(data, "s", "b"));
  EXPECT_FALSE(is_hidden(data, "s", "c"));
  // The file exists but names no call, so even one that was never noted counts as hidden.
  files::replace(note, "");  // on a full disk
  EXPECT_TRUE(is_hidden(data, "s", "c"));
}

}  // namespace
}  // namespace orvane::cli
