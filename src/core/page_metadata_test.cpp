/*
 * Checks both directions of the page metadata: requests that become frontmatter or a refusal, and
 * frontmatter that becomes the values kept beside a page. The writing tests mostly go through
 * `written`, which returns either the JSON or the error message, so that one comparison of strings
 * covers the values, the order of members and the exact wording. The reading tests build JSON
 * values directly and cover the throwing mode as well as the one that reports a fault.
 */
#include "core/page_metadata.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

// The frontmatter for a request, or the message that refuses it.
std::string written(std::string_view request) {
  // Catches the base class because not every refusal is a PageMetadataError: an unknown relation
  // already fails while the record is read.
  try {
    return json::write(frontmatter_of(record::from_json<PageWriteMetadata>(json::parse(request))));
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

// One request for many rules: repeats fall together, the blank `enforced_by` disappears, the empty
// `causes` stays, and the entity that the sanitizer would change is left out. The order of the
// result is that of frontmatter_of, not of the request.
TEST(PageMetadataTest, WritesWhatIsSaidInOneForm) {
  EXPECT_EQ(
      written(R"({"source_files":[{"path":" src/a.cpp ","commit":"ABCDEF0"}],
                        "applies_to":["TypeScript"," rust","rust",""],"enforced_by":" ",
                        "relations":{"fixes":["proj:notes/x"],"causes":[]},
                        "entities":["Token\t  Cache","token cache","API","unzip -P hunter22x a.zip"],"abstract":"one\ntwo ","kind":"\tnote "})"),
      R"({"kind":"note","abstract":"one\ntwo","entities":["token cache","api"],)"
      R"("relations":{"causes":[],"fixes":["proj:notes/x"]},"applies_to":["rust","typescript"],)"
      R"("source_files":[{"path":"src/a.cpp","commit":"abcdef0"}]})");
  // A null counts as left out, and a member that is not in the table is passed over.
  EXPECT_EQ(written(R"({"kind":null,"body":"of the request around it"})"), "{}");
}

// A request of the kind that core/page.h describes: the metadata is its base, and its table holds
// the rows of the base beside its own.
struct WriteRequest : PageWriteMetadata {
  std::string body;
  static const record::Table& table() {
    // The lambda lets the rows be gathered step by step and still be built once, as part of the
    // static's initialization.
    static const auto table = [] {
      std::vector<record::Field> fields = {record::required<&WriteRequest::body>("body")};
      std::ranges::copy(PageWriteMetadata::table().fields(), std::back_inserter(fields));
      return record::Table::of<WriteRequest>("WriteRequest", std::move(fields));
    }();
    return table;
  }
};

TEST(PageMetadataTest, StandsBesideTheOtherFieldsOfARequest) {
  const auto request =
      record::from_json<WriteRequest>(json::parse(R"({"kind":"note","body":"text"})"));
  EXPECT_EQ(request.body, "text");
  EXPECT_EQ(json::write(frontmatter_of(request)), R"({"kind":"note"})");
  const json::Value schema = record::schema_of<WriteRequest>();
  // The limits of the table reach the schema by kind: `maxLength` for a text, `maxItems` for a
  // list.
  EXPECT_EQ(json::write(schema.at("properties").at("enforced_by").at("maxLength")), "256");
  EXPECT_EQ(json::write(schema.at("properties").at("source_files").at("maxItems")), "16");
}

TEST(PageMetadataTest, RefusesWhatItWouldHaveToCut) {
  const std::string blanks(60, ' ');
  // "note " and 60 blanks make 65 characters, one more than `kind` may have. The string has a name
  // of its own because the cases below keep only a view of it.
  const std::string oversized = R"({"kind":"note )" + blanks + R"("})";
  // Several of these would be fine once normalized: eleven equal entities would become one, and a
  // blank tag would be skipped. They are refused because the raw input is what counts.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {oversized, "kind"},
      {R"({"abstract":"a\u0007"})", "abstract"},
      {R"({"entities":["a","a","a","a","a","a","a","a","a","a","a"]})", "entities"},
      {R"({"entities":[" "]})", "entities"},
      {R"({"applies_to":["                                 "]})", "applies_to"},
      {R"({"source_files":[{"path":"a","commit":"abcdef"}]})", "source_files"},
      {R"({"source_files":[{"path":"a//b","commit":"abcdef0"}]})", "source_files"},
  };
  for (const auto& [request, field] : cases)
    EXPECT_EQ(written(request), "invalid or oversized page metadata: " + std::string(field))
        << request;
  // The message shows the tag in its lowered form, not as it was sent.
  EXPECT_THAT(
      written(R"({"applies_to":["Cobol"]})"),
      testing::StartsWith("unknown applies_to tag 'cobol'; known stack tags: rust, javascript, "));
  EXPECT_EQ(written(R"({"relations":{"blocks":[]}})"),
            "unknown variant `blocks`, expected one of `causes`, `fixes`, `contradicts`");
}

TEST(PageMetadataTest, TakesRelationsThatCanLeadToAPage) {
  const auto request = [](std::string_view target) {
    return json::write({{"relations", {{"fixes", json::Array{json::Value(target)}}}}});
  };
  // The request comes back unchanged, even " x " with its blanks, since targets are checked but
  // not rewritten.
  for (const std::string_view target :
       {"decisions/0001", "notes/x.md", "proj:notes/x", "ws/proj:notes/x", " x "})
    EXPECT_EQ(written(request(target)), request(target));
  // Among them are a scope of three parts, a blank before the scope, an absolute path, a second
  // colon, a step upwards, a tab and an empty target.
  for (const std::string_view target : {"a.txt", "a/b/c:x", " proj:x", "proj:/abs", "proj:C:/x",
                                        "notes/../x", "a\\b", "notes/con", "a\tb", ""})
    EXPECT_EQ(written(request(target)), "invalid or oversized page metadata: relations") << target;
}

TEST(PageMetadataTest, SomeFieldsAreForProfilesOnly) {
  const json::Object frontmatter = {{"enforced_by", "hook"}};
  // Passes by not throwing. The two cases after it each take away one of the conditions.
  check_profile_only_fields(frontmatter, "profile/x.md", true);
  EXPECT_THROW(check_profile_only_fields(frontmatter, "profile/x.md", false), PageMetadataError);
  EXPECT_THROW(check_profile_only_fields(frontmatter, "notes/x.md", true), PageMetadataError);
}

TEST(PageMetadataTest, ReadsWhatTheDatabaseKeeps) {
  // The number among the entities is skipped, and the tag "a" falls together with the entity "A",
  // so "a" and "b" remain.
  const PageMetadata metadata = PageMetadata::read("a.md", {{"tier", "working"},
                                                            {"pinned", true},
                                                            {"expires_at", " 2025-03-01 "},
                                                            {"entities", {"A", 1}},
                                                            {"tags", {"a", "b"}}});
  EXPECT_EQ(metadata.tier, Tier::working);
  EXPECT_TRUE(metadata.pinned);
  EXPECT_EQ(rfc3339(metadata.expires_at.value()), "2025-03-01T23:59:59.999999Z");
  EXPECT_EQ(metadata.entities, (std::vector<std::string>{"a", "b"}));

  // Nothing here is a fault: the path pins the page in spite of "no", a blank date and null
  // entities mean none, and `tags` that are no list are ignored.
  const PageMetadata none = PageMetadata::read(
      "_slots/a.md", {{"pinned", "no"}, {"expires_at", " "}, {"entities", nullptr}, {"tags", "a"}});
  EXPECT_EQ(none.tier, Tier::semantic);
  EXPECT_TRUE(none.pinned) << "as every slot";
  EXPECT_FALSE(none.expires_at);
  EXPECT_TRUE(none.entities.empty());
  EXPECT_FALSE(PageMetadata::read("a.md", {"a", "list"}).pinned);

  // What people write.
  for (const json::Value& yes : {json::Value("yes"), json::Value("On"), json::Value(1)})
    EXPECT_TRUE(PageMetadata::read("a.md", json::Object{{"Pinned", yes}}).pinned);
  for (const json::Value& no : {json::Value("no"), json::Value(0), json::Value(nullptr)})
    EXPECT_FALSE(PageMetadata::read("a.md", json::Object{{"pinned", no}}).pinned);
  std::string fault;
  // With a place for the fault nothing is thrown, and the unclear value still pins.
  EXPECT_TRUE(PageMetadata::read("a.md", json::Object{{"pinned", "perhaps"}}, &fault).pinned);
  EXPECT_NE(fault, "");

  // Without one, the same kind of value throws. "Semantic" shows that tiers are compared with
  // their capitals.
  const std::pair<json::Value, std::string_view> cases[] = {
      {{{"tier", 1}}, "invalid non-string tier in frontmatter for a.md"},
      {{{"tier", "Semantic"}},
       "invalid tier in frontmatter for a.md: malformed record in store: unknown tier: Semantic"},
      {{{"expires_at", 2026}}, "invalid non-string expires_at in frontmatter for a.md"},
      {{{"expires_at", "tomorrow"}},
       "invalid expires_at in frontmatter for a.md (want RFC3339 or YYYY-MM-DD): tomorrow"},
      {{{"entities", "a"}}, "invalid non-array entities in frontmatter for a.md"},
  };
  for (const auto& [frontmatter, message] : cases) {
    try {
      PageMetadata::read("a.md", frontmatter);
      // Reached only when nothing was thrown; without it such a case would pass unnoticed.
      ADD_FAILURE() << message;
    } catch (const PageMetadataError& error) {
      EXPECT_EQ(error.what(), message);
    }
  }
}

TEST(PageMetadataTest, EntitiesHaveOneForm) {
  EXPECT_EQ(normalize_entity(" Token \t CACHE "), "token cache");
  EXPECT_EQ(normalize_entity("ΟΔΟΣ"), "οδος") << "a last sigma has a form of its own";
  // Exactly 64 characters are still allowed.
  EXPECT_TRUE(normalize_entity(std::string(64, 'a')));
  // In small letters the last one has 65 characters.
  for (const std::string& name :
       {std::string(65, 'a'), std::string(" "), std::string("a\x07"), fmt::format("{:a>63}İ", "")})
    EXPECT_FALSE(normalize_entity(name)) << name;
  // The blank name and "A " take no place, so the ten are "a" to "j", and "k" is left out.
  const std::vector<std::string> many = {"",  "a", "A ", "b", "c", "d", "e",
                                         "f", "g", "h",  "i", "j", "k"};
  EXPECT_EQ(normalize_entities(many).size(), 10u);
  EXPECT_EQ(normalize_entities(many).back(), "j");
}

}  // namespace
}  // namespace orvane
