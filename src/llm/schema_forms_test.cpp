#include "llm/schema_forms.h"

#include <gtest/gtest.h>

namespace orvane::llm {
namespace {

TEST(SchemaFormsTest, ClosesObjectsAndRequiresAllOfThem) {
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

}  // namespace
}  // namespace orvane::llm
