/*
 * Shortens the definition of a tool to what a client needs to form a call. brief_schema walks the
 * input schema and keeps structure, types and allowed values, while brief_members does so for maps
 * from names to schemas. Then drop_large_definitions works on the shortened schema, and "help" is
 * added last. The full definition is copied and stays as it is.
 */
#include "mcp/brief_definition.h"

#include <algorithm>

namespace orvane::mcp {
namespace {

// A record of more members than that is told in words alone.
constexpr std::size_t most_inner_members = 10;

// Of [{"const": "a"}, {"const": "b"}].
json::Array constants_of(const json::Value* choices) {
  json::Array constants;
  for (const json::Value& choice : choices && choices->is_array() ? choices->get_array() : json::Array()) {
    const json::Value* constant = json::find(choice, "const");
    // One choice without "const" empties the result, and the caller then treats the list as
    // ordinary schemas.
    if (!constant) return {};
    constants.push_back(*constant);
  }
  return constants;
}

json::Value brief_schema(const json::Value& schema);

json::Object brief_members(const json::Object& members) {
  json::Object brief;
  // The keys here are names of arguments or definitions, not keywords, so all are kept: an
  // argument called "description" must survive.
  for (const auto& member : members) brief[member.key()] = brief_schema(member.value());
  return brief;
}

// What may be left out may be null too; nobody needs to hear that.
json::Value brief_schema(const json::Value& schema) {
  const json::Object* members = schema.if_object();
  if (!members) return schema;
  // {"oneOf": [{"const": "a"}, {"const": "b"}]} becomes {"type": "string", "enum": ["a", "b"]}.
  // The type is fixed, so the constants have to be strings.
  if (json::Array constants = constants_of(members->if_contains("oneOf")); !constants.empty())
    return {{"type", "string"}, {"enum", std::move(constants)}};
  // [{"type": "integer"}, {"type": "null"}] becomes {"type": "integer"}. Null has to be the second
  // of exactly two.
  if (const json::Value* choices = members->if_contains("anyOf");
      choices && choices->is_array() && choices->get_array().size() == 2 &&
      json::text_of(choices->get_array()[1], "type") == "null")
    return brief_schema(choices->get_array()[0]);

  json::Object brief;
  for (const auto& [key, value] : *members) {
    if (key == "properties" || key == "$defs") {
      brief[key] = brief_members(value.get_object());
    } else if (key == "items") {
      brief[key] = brief_schema(value);
    } else if (key == "oneOf") {
      json::Array choices;
      for (const json::Value& choice : value.get_array()) choices.push_back(brief_schema(choice));
      brief[key] = std::move(choices);
    } else if (key == "type" && value.is_array()) {
      // ["string", "null"] becomes "string"; the first type is the one that counts.
      brief[key] = value.get_array()[0];
    } else if (key == "type" || key == "required" || key == "enum" || key == "const" || key == "$ref") {
      brief[key] = value;
    }
  }
  return brief;
}

// Definitions of large records become plain objects, and what only those needed goes.
void drop_large_definitions(json::Object& schema) {
  json::Value* definitions = schema.if_contains("$defs");
  if (!definitions) return;
  for (auto& definition : definitions->get_object()) {
    const json::Value* members = json::find(definition.value(), "properties");
    // With 11 members a definition is emptied, with 10 it stays. It keeps its name, so references
    // to it still hold.
    if (members && members->get_object().size() > most_inner_members)
      definition.value() = {{"type", "object"}};
  }
  // Only one goes per round, and the text is written anew, since each removal can take away the
  // last reference to another.
  for (bool has_dropped = true; has_dropped;) {
    const std::string text = json::write(schema);
    json::Object& all = definitions->get_object();
    const auto unused = std::ranges::find_if(all, [&](const auto& definition) {
      // The closing quote keeps "Page" from being found in a reference to "PageList". A definition
      // that refers to itself counts as used.
      return text.find("#/$defs/" + std::string(definition.key()) + "\"") == text.npos;
    });
    has_dropped = unused != all.end();
    if (has_dropped) all.stable_erase(unused);
  }
  if (definitions->get_object().empty()) schema.stable_erase("$defs");
}

}  // namespace

json::Object brief_definition(const json::Object& full, std::string_view description) {
  // The schema must be an object with "properties", to which "help" is added below.
  json::Object schema = brief_schema(full.at("inputSchema")).get_object();
  drop_large_definitions(schema);
  // Declared, since some models can pass nothing else.
  schema["properties"].get_object()["help"] = json::Object{{"type", "boolean"}};

  json::Object brief = full;
  brief["description"] = description;
  brief["inputSchema"] = std::move(schema);
  return brief;
}

}  // namespace orvane::mcp
