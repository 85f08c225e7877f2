/*
 * Feeds a stream to EventReader byte by byte and checks what comes out, and after which byte.
 */
#include "base/event_stream.h"

#include <gmock/gmock.h>

namespace orvane::http {
namespace {

TEST(EventReaderTest, GivesEachEventAsSoonAsItIsWhole) {
  const std::string stream =
      ": hello\n\nevent: delta\r\ndata: {\"a\":\r\ndata:1}\r\nid: 7\r\n\r\nevent: ping\n\ndata: plain\n\n"
      "event: last\ndata";
  EventReader reader;
  std::vector<std::string> seen;
  const auto look = [&](std::string_view when) {
    while (const auto event = reader.next())
      seen.push_back(fmt::format("{} {}={}", when, event->name, event->data));
  };
  for (const char c : stream) {
    reader.add({&c, 1});
    look(c == '\n' ? "at once" : "late");
  }
  reader.end();
  look("at the end");
  // The comment and the ping have no data and give nothing, nor does "ping" name the event after
  // it. The last event lacks its blank line and waits for `end`.
  EXPECT_THAT(seen, testing::ElementsAre("at once delta={\"a\":\n1}", "at once =plain", "at the end last="));
}

}  // namespace
}  // namespace orvane::http
