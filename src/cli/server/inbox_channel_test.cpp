/*
 * Runs the channel against a scripted HTTP server, and checks the address it asks and the
 * capability it announces.
 */
#include "cli/server/inbox_channel.h"

#include <gmock/gmock.h>
#include <latch>

#include "base/test_http_server.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::StartsWith;

TEST(InboxChannelTest, ChangesAreToldOnceSomebodyListens) {
  const auto notice = [](std::string_view text) {
    // The additional header line is slipped in after the content type. Without it, a text counts
    // as another program's.
    return http_answer("200 OK", text, "text/plain\r\nx-orvane-context: 1");
  };
  const std::string two = notice("2 messages");
  // One answer for each request. The first is refused by the listener, the second told, the third
  // is no change. The empty one clears what was told, so the fifth is told again. The 404 and the
  // foreign text are skipped, and "3 messages" comes last.
  TestHttpServer server({two, two, two, notice(""), two, http_answer("404 Not Found", "no"),
                         http_answer("200 OK", "of another program", "text/plain"), notice("3 messages")});
  std::vector<std::string> told;
  std::latch all_told(1);
  int asked = 0;
  {
    const std::jthread inbox = inbox_channel::run(
        {.url = *Url::parse(server.url())},
        [&](const json::Value& notification) {
          if (++asked == 1) return false;
          EXPECT_EQ(notification.at("method"), "notifications/claude/channel");
          told.emplace_back(json::text_of(notification.at("params"), "content"));
          if (told.size() == 3) all_told.count_down();
          return true;
        },
        {}, 1ms);
    // Leaving the block then stops and joins the thread, so `told` can be read below without a
    // lock.
    all_told.wait();
  }
  EXPECT_THAT(told, ElementsAre("2 messages", "2 messages", "3 messages"));
}

TEST(InboxChannelTest, TheServerIsAskedForNoticesOnly) {
  // The endpoint's own query must not survive in the result.
  const Url endpoint = *Url::parse("http://h/base/mcp?profile=core");
  EXPECT_EQ(inbox_channel::notice_url(endpoint, "a/b", "&project=api").text(),
            "http://h/base/handoff?agent=claude-code&session_id=a%2Fb&project=api"
            "&inbox_only=1&handoff=0&recovery=0&profile_digest=0");
}

TEST(InboxChannelTest, TheBridgeSaysThatItHasTheChannel) {
  // What the bridge already says of itself has to stay: its instructions come first, and "tools"
  // is kept.
  json::Object description = {{"instructions", "Before."}, {"capabilities", {{"tools", nullptr}}}};
  inbox_channel::announce(description);
  EXPECT_EQ(json::write(description.at("capabilities")),
            R"({"tools":null,"experimental":{"claude/channel":{}}})");
  EXPECT_THAT(std::string(json::text_of(description, "instructions")),
              StartsWith("Before.\n\nInbox channel events carry only"));
}

}  // namespace
}  // namespace orvane::cli
