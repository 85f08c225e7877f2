/*
 * Rewrites a JSON Schema in place, from the outside in, into one of two narrower forms. The strict
 * form keeps references and definitions, closes each object it reaches and requires the properties
 * listed there. The Google form first has its references resolved, then takes each level in three
 * steps: choices and types are simplified, unknown keywords are dropped, and the schemas below are
 * visited. Those steps build on each other, so their order matters.
 */
#include "llm/schema_forms.h"

#include <algorithm>

#include "base/json_schema.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

// A `type` may be one name or a list of them: ["number","null"] counts as "number" too.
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

// Takes any value, since the walk also passes through lists such as those of `anyOf`; texts,
// numbers and the like are left as they are.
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
    // Moved out first, because erasing the member destroys what `choices` points to.
    json::Value moved = std::move(*choices);
    schema.erase("oneOf");
    schema["anyOf"] = std::move(moved);
  }
  // Only numbers lose their format; a text with the format "date" keeps it.
  if (is_of_type(schema, "integer") || is_of_type(schema, "number")) schema.erase("format");
  schema.erase("default");  // means nothing where all is required, and some services refuse it
  json::Value* properties = schema.if_contains("properties");
  if (properties || is_of_type(schema, "object")) {
    if (properties && properties->is_object()) {
      // Replaces whatever list was there: with the properties "b" and "default" and only "b"
      // required, the result is ["b","default"].
      json::Array names;
      for (const auto& property : properties->get_object()) names.emplace_back(property.key());
      schema["required"] = std::move(names);
    }
    schema["additionalProperties"] = false;
  }
  for (auto& member : schema) {
    // The maps of named schemas are stepped over and their values visited directly. Treated as a
    // schema itself, a `properties` map would lose a property that is called "default".
    if (!holds_named_schemas(member.key()) || !member.value().is_object()) {
      make_strict(member.value());
      continue;
    }
    for (auto& named : member.value().get_object()) make_strict(named.value());
  }
}

// --- Google --------------------------------------------------------------------------------------

constexpr std::string_view google_keywords[] = {
    "type",       "format",   "title",     "description", "nullable", "enum",
    "properties", "required", "items",     "anyOf",       "minItems", "maxItems",
    "minimum",    "maximum",  "minLength", "maxLength",   "pattern"};

bool is_null(const json::Value& schema) {
  return json::text_of(schema, "type") == "null";
}

// Choices between texts are an enumeration; one between something and null is that, perhaps null.
void simplify_choice(json::Object& schema) {
  if (json::Value* choices = schema.if_contains("oneOf")) {
    json::Value moved = std::move(*choices);
    schema.stable_erase("oneOf");
    schema["anyOf"] = std::move(moved);
  }
  if (const json::Value* only = schema.if_contains("const"))
    schema["enum"] = json::Array{json::Value(*only)};
  json::Value* found = schema.if_contains("anyOf");
  if (!found || !found->is_array()) return;
  // Copies, so that they outlive the `anyOf` that is erased below. `texts` grows only for choices
  // that are a constant text; if it ends up as long as `choices`, they are an enumeration.
  json::Array choices, texts;
  for (const json::Value& choice : found->get_array()) {
    if (is_null(choice)) continue;
    choices.push_back(choice);
    const json::Value* text = json::find(choice, "const");
    if (text && text->is_string()) texts.push_back(*text);
  }
  // Must be worked out before the branches below, which may erase what `found` points to.
  const bool may_be_null = choices.size() < found->get_array().size();
  if (!texts.empty() && texts.size() == choices.size()) {
    schema.stable_erase("anyOf");
    schema["enum"] = std::move(texts);
  } else if (choices.size() == 1 && choices.front().is_object()) {
    schema.stable_erase("anyOf");
    // `emplace` leaves members that exist already, so a description beside the choice wins over
    // the one inside it.
    for (const auto& member : choices.front().get_object())
      schema.emplace(member.key(), member.value());
    // The merged schema may bring a `const` or choices of its own.
    simplify_choice(schema);
  } else {
    *found = std::move(choices);
  }
  if (may_be_null) schema["nullable"] = true;
}

// Runs after simplify_choice, whose enumerations have no type yet. A list of types becomes a
// choice and goes through simplify_choice once more: ["integer","null"] ends as "integer" with
// `nullable`, while ["string","integer"] stays an `anyOf`.
void simplify_type(json::Object& schema) {
  if (schema.contains("enum")) schema["type"] = "string";
  if (const json::Value* types = schema.if_contains("type"); types && types->is_array()) {
    json::Array choices;
    for (const json::Value& type : types->get_array())
      choices.push_back(json::Object{{"type", type}});
    schema.stable_erase("type");
    schema["anyOf"] = std::move(choices);
    simplify_choice(schema);
  }
  const std::string_view type = json::text_of(schema, "type");
  const std::string_view format = json::text_of(schema, "format");
  // Other formats are dropped: "uint32" goes from an integer, and "date-time" stays on whatever is
  // neither an integer nor a number.
  const bool is_known = type == "integer"  ? format == "int32" || format == "int64"
                        : type == "number" ? format == "float" || format == "double"
                                           : format == "date-time";
  if (!is_known) schema.stable_erase("format");
}

// Nothing can be said there, and Google refuses to hear of it.
bool is_empty_object(const json::Value& schema) {
  const json::Value* properties = json::find(schema, "properties");
  return json::text_of(schema, "type") == "object" &&
         (!properties || !properties->is_object() || properties->get_object().empty());
}

void make_google(json::Value& value) {
  if (!value.is_object()) return;
  json::Object& schema = value.get_object();
  // Both must come before the filter: `oneOf` and `const` are not among the known keywords and
  // would be lost instead of translated.
  simplify_choice(schema);
  simplify_type(schema);
  json::Object known;
  for (auto& member : schema)
    if (std::ranges::count(google_keywords, std::string_view(member.key())))
      known.emplace(member.key(), std::move(member.value()));
  schema = std::move(known);

  if (json::Value* items = schema.if_contains("items")) make_google(*items);
  if (json::Value* choices = schema.if_contains("anyOf"); choices && choices->is_array())
    for (json::Value& choice : choices->get_array()) make_google(choice);
  json::Value* properties = schema.if_contains("properties");
  if (!properties || !properties->is_object()) return;
  json::Object kept;
  for (auto& property : properties->get_object()) {
    // The property is rewritten before it is judged, so emptiness travels upwards: an object whose
    // only property is an empty object becomes empty itself and is dropped by its parent.
    make_google(property.value());
    if (!is_empty_object(property.value()))
      kept.emplace(property.key(), std::move(property.value()));
  }
  // A name whose property has been dropped may not stay required: ["default","any"] becomes
  // ["default"] when "any" is an empty object.
  if (json::Value* required = schema.if_contains("required"); required && required->is_array()) {
    json::Array names;
    for (const json::Value& name : required->get_array())
      if (name.is_string() && kept.contains(name.get_string())) names.push_back(name);
    *required = std::move(names);
  }
  *properties = std::move(kept);
}

}  // namespace

json::Value gemini_schema(json::Value schema) {
  // Has to happen first, as the filter in make_google drops `$ref` and `$defs`.
  if (schema.is_object() && !json_schema::remove_references(schema.get_object()))
    throw LlmError(
        LlmError::Kind::schema,
        "gemini: the schema has a $ref that leads nowhere, or to a type that holds itself");
  make_google(schema);
  return schema;
}

json::Value strict_schema(json::Value schema) {
  make_strict(schema);
  return schema;
}

}  // namespace orvane::llm
