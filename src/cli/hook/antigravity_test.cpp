#include "cli/hook/antigravity.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/test_directory.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AntigravityTest : public testing::Test {
 protected:
  void write(const std::string& name, std::string_view text) {
    const std::filesystem::path path = conversation / ".system_generated" / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::app) << text;
  }
  std::vector<std::string> prompts(HookEvent event = HookEvent::stop) {
    payload = {{"conversationId", "c-1"}, {"cwd", "/repo"}};
    news = read_antigravity(payload, event, AntigravityFiles(home.path(), {}), home.path() / "data",
                            {});
    std::vector<std::string> texts;
    for (const FoundPrompt& prompt : news.prompts)
      texts.emplace_back(json::text_of(prompt.payload, "prompt"));
    return texts;
  }
  std::string_view answer() const { return json::text_of(payload, "last_assistant_message"); }

  TestDirectory home;
  std::filesystem::path conversation = home.path() / ".gemini/antigravity-cli/brain/c-1";
  json::Value payload;
  FoundPrompts news;
};

TEST_F(AntigravityTest, PromptsAndAnswersAreReadOnward) {
  EXPECT_THAT(prompts(), IsEmpty());
  write("logs/transcript.jsonl",
        R"({"type":"USER_INPUT","step_index":1,"created_at":"2026-01-02T03:04:05Z","content":"one"}
{"type":"PLANNER_RESPONSE","source":"MODEL","step_index":2,"content":"done"}
)");
  EXPECT_THAT(prompts(), ElementsAre("one"));
  const std::string key = news.prompts.front().ingest_key;
  EXPECT_EQ(key.size(), 64U);
  EXPECT_EQ(json::write(news.prompts.front().payload),
            R"({"conversationId":"c-1","cwd":"/repo","prompt":"one","occurred_at":"2026-01-02T03:04:05Z"})");
  EXPECT_EQ(answer(), "done");

  // The event was not written.
  EXPECT_THAT(prompts(), ElementsAre("one"));
  EXPECT_EQ(news.prompts.front().ingest_key, key);
  EXPECT_EQ(answer(), "done");
  news.cursors.commit();
  EXPECT_THAT(prompts(), IsEmpty());
  EXPECT_EQ(answer(), "");

  write("logs/transcript.jsonl", R"({"type":"USER_INPUT","step_index":3,"content":"two"})" "\n");
  EXPECT_THAT(prompts(), ElementsAre("two"));
  EXPECT_EQ(answer(), "");
}

TEST_F(AntigravityTest, WhatAToolHasPutOutIsAddedUnlessALinkLeadsToIt) {
  const auto output = [&](int step) {
    payload = {{"conversationId", " c-1 "}, {"stepIdx", step}, {"toolCall", {{"name", "view_file"}}}};
    add_antigravity_output(payload, AntigravityFiles("", {home.path() / ".gemini/antigravity-cli/brain"}));
    return std::string(json::text_of(payload, "tool_response"));
  };
  write("steps/7/output.txt", "  text \n\n");
  write("steps/8/output.txt", std::string(2000, 'x') + " sk-" + std::string(100, 'a'));
  std::filesystem::create_directory_symlink("7", conversation / ".system_generated/steps/9");
  EXPECT_EQ(output(7), "  text");
  EXPECT_EQ(output(8), std::string(2000, 'x'));
  EXPECT_EQ(output(9), "");
}

}  // namespace
}  // namespace orvane::cli
