/*
 * Checks both halves of the work: taking the request line out of a text, and finding the tokens in
 * a transcript laid out under a temporary home directory.
 */
#include "cli/hook/cut_off_session.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_directory.h"

namespace orvane::cli {
namespace {

constexpr std::string_view id = "206b477f-f63f-43d2-8341-f5de7824720a";

TEST(CutOffSessionTest, TheRequestIsTakenOutOfTheText) {
  std::string text = "profile\n<!-- orvane:backfill session_id=" + std::string(id) +
                     " agent_kind=claude-code cwd=%2Fsrv%2Fmy%20api -->\n> snapshot\n";
  const auto session = take_cut_off_session(text);
  ASSERT_TRUE(session);
  EXPECT_EQ(text, "profile\n> snapshot\n");
  EXPECT_EQ(session->id, id);
  EXPECT_EQ(session->agent, AgentKind::claude_code);
  // Words are split at spaces, so the directory comes percent-encoded: %2Fsrv%2Fmy%20api has to
  // arrive as /srv/my api.
  EXPECT_EQ(session->directory, "/srv/my api");

  // In turn: nothing at all, no agent, no session id, no closing mark, and a request that doesn't
  // start its line. Each must leave the text as it was.
  for (const char* other : {"", "<!-- orvane:backfill session_id=a -->", "<!-- orvane:backfill agent_kind=codex -->",
                            "<!-- orvane:backfill session_id=a agent_kind=codex",
                            "see <!-- orvane:backfill session_id=a agent_kind=codex -->"}) {
    text = other;
    EXPECT_FALSE(take_cut_off_session(text)) << other;
    EXPECT_EQ(text, other);
  }
}

TEST(CutOffSessionTest, ItsTokensAreInTheTranscriptOfItsAgent) {
  const TestDirectory home;
  const auto transcripts = home.path() / ".claude/projects/-srv-my-api";
  std::filesystem::create_directories(transcripts);
  std::ofstream(transcripts / (std::string(id) + ".jsonl"))
      << R"({"type":"assistant","message":{"id":"m","model":"large","usage":{"input_tokens":3,"output_tokens":4}}})"
      << "\n";
  const ProcessEnv env{{"HOME", home.path()}};
  CutOffSession session{std::string(id), AgentKind::claude_code, "/srv/my api"};
  EXPECT_EQ(json::write(end_of(session, home.path(), env)),
            R"({"_orvane_usage":{"input_tokens":3,"output_tokens":4,"cache_write_tokens":0,"cache_read_tokens":0,"model":"large"}})");
  // This path leads back to the same transcript, so it is the UUID check that keeps it from being
  // read. With no total and no last_at, the payload is an empty object.
  session.id = "../-srv-my-api/" + session.id;
  EXPECT_EQ(json::write(end_of(session, home.path(), env)), "{}");
}

}  // namespace
}  // namespace orvane::cli
