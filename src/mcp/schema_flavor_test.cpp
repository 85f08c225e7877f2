/*
 * Checks how a flavour is picked from a URL's query and what each rewrite does to a schema,
 * comparing the written JSON and so the order of its members as well.
 */
#include "mcp/schema_flavor.h"

#include <gtest/gtest.h>

namespace orvane::mcp {
namespace {

TEST(SchemaFlavorTest, TheHighestThatIsAskedForCounts) {
  using enum SchemaFlavor;
  // The place in the query does not matter: Moonshot wins though Bedrock comes after it.
  EXPECT_EQ(flavor_of("x=1&flavor=moonshot&flavor=bedrock"), moonshot);
  EXPECT_EQ(flavor_of("flavor=vertex"), gemini);
  // Neither piece counts: names are matched by case, and an escaped equals sign is not decoded.
  EXPECT_EQ(flavor_of("flavor=Gemini&flavor%3Dgemini"), as_declared);
}

TEST(SchemaFlavorTest, SchemasBecomeWhatProvidersTake) {
  // Has one of each case: a choice at the root, one type or null, two types or null, and a
  // reference or null.
  const json::Object declared =
      json::parse(
          R"({"type":"object","oneOf":[{}],"properties":{)"
          R"("limit":{"type":["integer","null"],"description":"n"},)"
          R"("any":{"type":["string","integer","null"]},)"
          R"("signal":{"anyOf":[{"$ref":"#/$defs/Signal"},{"type":"null"}],"description":"s"}},)"
          R"("$defs":{"Signal":{"type":"string","description":"d"}}})")
          .as_object();
  // Moonshot gets the reference replaced by what it points to, and the definitions go. Gemini
  // keeps both, but null becomes "nullable". With two types besides null, "any" stays a list in
  // either.
  const struct {
    SchemaFlavor flavor;
    const char* expected;
  } cases[] = {
      {SchemaFlavor::moonshot,
       R"({"type":"object","properties":{)"
       R"("limit":{"type":["integer","null"],"description":"n"},)"
       R"("any":{"type":["string","integer","null"]},)"
       R"("signal":{"anyOf":[{"type":"string","description":"d"},{"type":"null"}],"description":"s"}}})"},
      {SchemaFlavor::gemini,
       R"({"type":"object","properties":{)"
       R"("limit":{"type":"integer","description":"n","nullable":true},)"
       R"("any":{"type":["string","integer","null"]},)"
       R"("signal":{"description":"s","nullable":true,"$ref":"#/$defs/Signal"}},)"
       R"("$defs":{"Signal":{"type":"string","description":"d"}}})"},
  };
  for (const auto& [flavor, expected] : cases)
    EXPECT_EQ(json::write(in_flavor(declared, flavor)), expected);
  EXPECT_EQ(in_flavor(declared, SchemaFlavor::as_declared), declared);
}

TEST(SchemaFlavorTest, ATypeThatHoldsItselfKeepsItsReference) {
  // Putting Tree in place of its reference brings in another reference to Tree, so replacing them
  // all would never end. The inner one stays, and the definitions must stay with it. The
  // description beside the outer reference is kept.
  const char* schema = R"({"properties":{"tree":{"$ref":"#/$defs/Tree","description":"t"}},)"
                       R"("$defs":{"Tree":{"items":{"$ref":"#/$defs/Tree"}}}})";
  EXPECT_EQ(json::write(in_flavor(json::parse(schema).as_object(), SchemaFlavor::moonshot)),
            R"({"properties":{"tree":{"items":{"$ref":"#/$defs/Tree"},"description":"t"}},)"
            R"("$defs":{"Tree":{"items":{"$ref":"#/$defs/Tree"}}}})");
}

}  // namespace
}  // namespace orvane::mcp
