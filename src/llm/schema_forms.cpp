#include "llm/schema_forms.h"

#include <algorithm>

namespace orvane::llm {
namespace {

bool is_of_type(const json::Object& schema, std::string_view name) {
  const json::Value* type = schema.if_contains("type");
  if (!type) return false;
  const json::Value wanted(name);
  return *type == wanted || (type->is_array() && std::ranges::count(type->get_array(), wanted));
}

// Names of members are no keywords: {"properties": {"default": ...}}.
bool holds_named_schemas(std::string_view keyword) {
  return keyword == "properties" || keyword == "$defs" || keyword == "definitions";
}

void make_strict(json::Value& value) {
  if (value.is_array())
    for (json::Value& element : value.get_array()) make_strict(element);
  if (!value.is_object()) return;
  json::Object& schema = value.get_object();

  if (json::Value* reference = schema.if_contains("$ref")) {
    schema = json::Object{{"$ref", std::move(*reference)}};  // nothing may stand beside it
    return;
  }
  if (json::Value* choices = schema.if_contains("oneOf")) {
    json::Value moved = std::move(*choices);
    schema.erase("oneOf");
    schema["anyOf"] = std::move(moved);
  }
  if (is_of_type(schema, "integer") || is_of_type(schema, "number")) schema.erase("format");
  schema.erase("default");  // means nothing where all is required, and some services refuse it
  json::Value* properties = schema.if_contains("properties");
  if (properties || is_of_type(schema, "object")) {
    if (properties && properties->is_object()) {
      json::Array names;
      for (const auto& property : properties->get_object()) names.emplace_back(property.key());
      schema["required"] = std::move(names);
    }
    schema["additionalProperties"] = false;
  }
  for (auto& member : schema) {
    if (!holds_named_schemas(member.key()) || !member.value().is_object()) {
      make_strict(member.value());
      continue;
    }
    for (auto& named : member.value().get_object()) make_strict(named.value());
  }
}

}  // namespace

json::Value strict_schema(json::Value schema) {
  make_strict(schema);
  return schema;
}

}  // namespace orvane::llm
