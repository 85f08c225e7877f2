#include "cli/hook/token_usage.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/test_directory.h"
#include "hooks/token_report.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TokenUsage : public testing::Test {
 protected:
  void write(const std::filesystem::path& path, std::string_view text,
             std::ios::openmode mode = std::ios::app) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, mode) << text;
  }
  // As the server reads it: "id=output tokens" of each call.
  std::vector<std::string> read(HookEvent event = HookEvent::post_tool_use, bool is_safe = true,
                                AgentKind agent = AgentKind::claude_code) {
    json::Value payload = {{"transcript_path", transcript.string()}};
    const PendingCursors cursors = add_token_usage(
        payload, {agent, event, "s1", server, directory.path() / "data", env});
    if (is_safe) cursors.commit();
    const hooks::TokenReport report = hooks::token_report(payload, {});
    total = report.total;
    std::vector<std::string> calls;
    for (const usage::Call& call : report.calls)
      calls.push_back(fmt::format("{}={}", call.id, call.tokens.output));
    return calls;
  }
  static std::string answer(std::string_view id, int output) {
    return fmt::format(R"({{"type":"assistant","message":{{"id":"{}","usage":{{"output_tokens":{}}}}}}})"
                       "\n", id, output);
  }

  TestDirectory directory;
  std::filesystem::path transcript = directory.path() / "s1.jsonl";
  std::string server = "http://127.0.0.1:1";
  ProcessEnv env{};
  std::optional<usage::Tokens> total;
};

TEST_F(TokenUsage, IsReadOnwardOnceTheEventIsSafe) {
  EXPECT_THAT(read(), IsEmpty());
  write(transcript, answer("a", 10) + answer("a", 30) + answer("b", 5));
  EXPECT_THAT(read(HookEvent::stop, false), ElementsAre("a=30", "b=5"));
  EXPECT_THAT(read(), ElementsAre("a=30", "b=5"));
  EXPECT_THAT(read(), IsEmpty());

  const std::string next = answer("c", 7);
  write(transcript, next.substr(0, 20));
  EXPECT_THAT(read(), IsEmpty());
  write(transcript, next.substr(20));
  EXPECT_THAT(read(), ElementsAre("c=7"));

  server = "https://other";
  EXPECT_THAT(read(), ElementsAre("a=30", "b=5", "c=7"));
}

TEST_F(TokenUsage, AForkPaysOnlyForItsOwnCalls) {
  const auto at = [&](std::string_view time, std::string_view id) {
    return fmt::format(R"({{"timestamp":"{}",)", time) + answer(id, 10).substr(1);
  };
  EXPECT_THAT(read(HookEvent::session_start), IsEmpty());
  write(transcript, at("2020-01-01T00:00:00Z", "its parent's") + at("2120-01-01T00:00:00Z", "own"));
  EXPECT_THAT(read(), ElementsAre("own=10"));
  read(HookEvent::session_end);
  EXPECT_EQ(total->output, 10);
}

}  // namespace
}  // namespace orvane::cli
