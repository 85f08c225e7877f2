/*
 * Checks complete against whole frontmatters written as JSON, and the frontmatter of an index
 * along with the versions that count as older. Results are compared as text, so the order of
 * members matters too: added ones go to the end, replaced ones keep their place.
 */
#include "core/okf.h"

#include <gtest/gtest.h>

namespace orvane::okf {
namespace {

TEST(OkfTest, CompletesWhatAPageLacks) {
  // The first case has a kind that contradicts its folder, and the kind wins. In the second
  // everything needed is there, even if `sources` is empty, so nothing changes.
  const struct { std::string_view path, before, after; } cases[] = {
      {"decisions/a.md",
       R"({"kind":"note","summary":"Why","session_id":"1","agent":"codex","generated_by_model":"m"})",
       R"({"kind":"note","summary":"Why","session_id":"1","agent":"codex","generated_by_model":"m",)"
       R"("type":"Note","description":"Why",)"
       R"("sources":[{"resource":"orvane://session/1","author":"process:codex"}],"generated":{"by":"m"}})"},
      {"a.md",
       R"({"type":"Custom","summary":" ","description":"x","sources":[],"generated":{"by":"me","at":"now"}})",
       R"({"type":"Custom","summary":" ","description":"x","sources":[],"generated":{"by":"me","at":"now"}})"},
      {"a.md", R"({"type":"  ","expires_at":"2025-03-01","generated":{"by":"me"}})",
       R"({"type":"Note","expires_at":"2025-03-01","generated":{"by":"me"},"stale_after":"2025-03-01T23:59:59.999999Z"})"},
      {"a.md",
       R"({"type":"a","expires_at":"2025-03-01","stale_after":"2025-03-01","generated":{"by":"me"}})",
       R"({"type":"a","expires_at":"2025-03-01","stale_after":"2025-03-01T23:59:59.999999Z","generated":{"by":"me"}})"},
      {"a.md",
       R"({"type":"a","expires_at":"2025-03-01T10:00:00+02:00","generated_by_model":"m","generated":"x"})",
       R"({"type":"a","expires_at":"2025-03-01T10:00:00+02:00","generated_by_model":"m","generated":{"by":"m"},)"
       R"("stale_after":"2025-03-01T10:00:00+02:00"})"},
  };
  for (const auto& [path, before, after] : cases) {
    json::Value frontmatter = json::parse(before);
    // The second round has to leave the result of the first as it is.
    for (int times = 0; times < 2; ++times) {
      complete(frontmatter, path);
      EXPECT_EQ(json::write(frontmatter), after);
    }
  }
  // A list cannot hold members, so it is replaced by an object, and only the folder is left to
  // give the type.
  json::Value list = json::Array{"a"};
  complete(list, "_slots/focus.md");
  EXPECT_EQ(json::text_of(list, "type"), "State");
  EXPECT_TRUE(json::text_of(*json::find(list, "generated"), "by").starts_with("process:orvane/"));
}

// The old version is replaced, while the empty description and the type, which is not carried
// over, disappear.
TEST(OkfTest, AnIndexKeepsWhatPeopleSaidOfTheBundle) {
  EXPECT_EQ(
      json::write(index_frontmatter(json::parse(
          R"({"type":"Note","x-team":1,"license":"MIT","title":"Ours","description":"","okf_version":"0.2"})"))),
      R"({"okf_version":"0.3","title":"Ours","license":"MIT","x-team":1})");
  EXPECT_TRUE(is_older(""));
  EXPECT_TRUE(is_older("0.2"));
  EXPECT_FALSE(is_older("0.3"));
  EXPECT_FALSE(is_older("draft"));
}

}  // namespace
}  // namespace orvane::okf
