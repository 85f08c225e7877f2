/*
 * Checks the way of a name from the index file to the server, and what is refused on it. The first
 * test writes an index, lets the hook's function read it and hands the result to the server's
 * function; the second gives the server's function values of its own.
 */
#include "hooks/session_name.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::hooks {
namespace {

TEST(SessionNameTest, TravelsFromCodexsIndexToTheServer) {
  const TestDirectory directory;
  const std::string session = "86835bd7-fe2c-4874-95de-0369e2a46d54";
  const auto entry = [&](std::string_view name, std::string_view time) {
    return json::write({{"id", session}, {"thread_name", name}, {"updated_at", time}});
  };
  // "none" means that the hook found nothing, "refused" that the server did not accept what the
  // hook had found.
  const auto found = [&](const std::string& index) {
    files::replace(directory.path() / "session_index.jsonl", index);
    const auto member = find_session_name(directory.path(), session, Sanitizer());
    if (!member) return std::string("none");
    const auto name = session_name({{session_name_member, *member}}, Sanitizer());
    return name ? name->name : "refused";
  };
  const std::string time = "2025-03-01T12:00:00Z";
  // Longer than the 65536 bytes that are read, so the block begins or ends within this line.
  std::string long_line(70'000, 'x');
  long_line += '\n';
  EXPECT_EQ(found(""), "none");
  EXPECT_EQ(found(entry("old", time) + "\nnonsense\n" + entry(" new ", time) + "\n"), "new");
  // The last entry has no line feed yet and counts as unfinished.
  EXPECT_EQ(found(entry("old", time) + "\n" + entry("being written", time)), "old");
  EXPECT_EQ(found(entry("soon", "2999-01-01T00:00:00Z") + "\n"), "none");
  // The rest of the long line is dropped, and the complete entry behind it remains.
  EXPECT_EQ(found(long_line + entry("late", time) + "\n"), "late");
  // The entry lies before the block that is read.
  EXPECT_EQ(found(entry("lost", time) + "\n" + long_line), "none");
  // A name of 300 bytes is accepted and shortened to 256.
  EXPECT_EQ(found(entry(std::string(300, 'n'), time) + "\n").size(), 256u);
}

TEST(SessionNameTest, TheServerChecksItAgain) {
  const auto accepted = [](json::Value value) {
    return session_name({{session_name_member, std::move(value)}}, Sanitizer()).has_value();
  };
  EXPECT_FALSE(session_name({{"session_id", "s"}}, Sanitizer()));
  EXPECT_TRUE(accepted({{"name", "n"}, {"updated_at", "2025-03-01T12:00:00Z"}}));
  EXPECT_FALSE(accepted({{"name", " "}, {"updated_at", "2025-03-01T12:00:00Z"}}));
  EXPECT_FALSE(accepted({{"name", "n"}, {"updated_at", "yesterday"}}));
  // A member that is no object has neither a name nor a time.
  EXPECT_FALSE(accepted("n"));
}

}  // namespace
}  // namespace orvane::hooks
