/*
 * Runs small schemas through both conversions and compares the written JSON as text, so the order
 * of members counts as well as their content.
 */
#include "llm/schema_forms.h"

#include <gtest/gtest.h>

#include "llm/error.h"

namespace orvane::llm {
namespace {

TEST(SchemaFormsTest, ClosesObjectsAndRequiresAllOfThem) {
  // The first case has a property named "default" that stays while the keyword inside it goes. The
  // others show a reference losing its neighbour, `oneOf` turning into `anyOf`, and a text's
  // format surviving within `$defs`.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"type":"object","properties":{"b":{"type":["number","null"],"format":"float"},"default":{"default":1}},"required":["b"]})",
       R"({"type":"object","properties":{"b":{"type":["number","null"]},"default":{}},"required":["b","default"],"additionalProperties":false})"},
      {R"({"items":{"$ref":"#/$defs/A","description":"x"}})", R"({"items":{"$ref":"#/$defs/A"}})"},
      {R"({"oneOf":[{"type":"object"}]})",
       R"({"anyOf":[{"type":"object","additionalProperties":false}]})"},
      {R"({"$defs":{"A":{"type":"string","format":"date"}}})",
       R"({"$defs":{"A":{"type":"string","format":"date"}}})"},
  };
  for (const auto& [schema, strict] : cases)
    EXPECT_EQ(json::write(strict_schema(json::parse(schema))), strict);
}

TEST(SchemaFormsTest, TellsGoogleNothingThatItRefuses) {
  // In the second case "any" is an object without properties: it disappears, and its name leaves
  // `required` with it. The integer loses "uint32" and its default, and its list of types becomes
  // `nullable`.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"$ref":"#/$defs/A","$defs":{"A":{"oneOf":[{"const":"a"},{"const":"b"}],"description":"d"}}})",
       R"({"description":"d","enum":["a","b"],"type":"string"})"},
      {R"({"type":"object","additionalProperties":false,"required":["default","any"],
           "properties":{"default":{"type":["integer","null"],"format":"uint32","default":1},"any":{"type":"object"}}})",
       R"({"type":"object","required":["default"],"properties":{"default":{"type":"integer","nullable":true}}})"},
      {R"({"anyOf":[{"type":"string"},{"type":"null"}]})", R"({"type":"string","nullable":true})"},
      {R"({"type":["string","integer"]})", R"({"anyOf":[{"type":"string"},{"type":"integer"}]})"},
  };
  for (const auto& [schema, expected] : cases)
    EXPECT_EQ(json::write(gemini_schema(json::parse(schema))), expected);
  // "A" holds itself through `items`, so replacing references would have no end.
  EXPECT_THROW(gemini_schema(json::parse(
                   R"({"$ref":"#/$defs/A","$defs":{"A":{"items":{"$ref":"#/$defs/A"}}}})")),
               LlmError);
}

}  // namespace
}  // namespace orvane::llm
