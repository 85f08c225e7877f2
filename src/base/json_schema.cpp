/*
 * Rewrites JSON Schemas in place into simpler ones. remove_references takes the definitions out,
 * puts copies of them where they are referred to, and brings them back if a reference could not be
 * replaced. make_single_typed works from the innermost schemas outwards and turns a null among
 * types or choices into a `nullable` member. The two do not call each other.
 */
#include "base/json_schema.h"

#include <algorithm>
#include <string>
#include <vector>

namespace orvane::json_schema {
namespace {

constexpr std::string_view definitions_path = "#/$defs/";

// `within` has the definitions whose inside this is: a type may hold itself.
bool inline_references(json::Value& value, const json::Object& definitions,
                       std::vector<std::string> within) {
  bool all = true;
  if (json::Array* items = value.if_array()) {
    // With &= the walk goes on after a failure, so the other references are still replaced.
    for (json::Value& item : *items) all &= inline_references(item, definitions, within);
    return all;
  }
  json::Object* object = value.if_object();
  if (!object) return true;

  if (const json::Value* reference = object->if_contains("$ref");
      reference && reference->is_string()) {
    const std::string path(reference->get_string());
    const json::Value* definition =
        path.starts_with(definitions_path)
            ? definitions.if_contains(path.substr(definitions_path.size()))
            : nullptr;
    // A reference that is unknown or leads back into itself stays as it is; following the latter
    // would not end.
    if (!definition || !definition->is_object() || std::ranges::count(within, path) > 0)
      return false;
    // With A defined as {"type":"string","title":"x"}, {"$ref":"#/$defs/A","title":"y"} becomes
    // {"type":"string","title":"y"}.
    json::Object inlined = definition->get_object();
    for (const auto& member : *object)
      if (member.key() != "$ref") inlined.insert_or_assign(member.key(), member.value());
    value = std::move(inlined);
    // The inlined text may hold references of its own, so it is walked again. `within` is a copy
    // for each branch: two neighbours may use the same definition.
    within.push_back(path);
    return inline_references(value, definitions, std::move(within));
  }
  for (auto& member : *object) all &= inline_references(member.value(), definitions, within);
  return all;
}

bool names_null(const json::Value& type) {
  return type.is_string() && type.get_string() == "null";
}

// A null type with further members, such as a description, does not count, as dropping it would
// lose them.
bool is_null_type(const json::Value& schema) {
  const json::Value* type = json::find(schema, "type");
  return type && names_null(*type) && schema.get_object().size() == 1;
}

// {"type": ["integer", "null"]} becomes {"type": "integer", "nullable": true}.
void split_null_off(json::Object& schema) {
  const json::Value* type = schema.if_contains("type");
  if (!type || !type->is_array()) return;
  const json::Array& names = type->get_array();
  const auto other = std::ranges::find_if_not(names, names_null);
  const auto others =
      names.size() - static_cast<std::size_t>(std::ranges::count_if(names, names_null));
  // Nothing to do without a null, and nothing possible with two or more other types, which one
  // name cannot express.
  if (others == names.size() || others > 1) return;
  // `other` points into the list that is replaced here, so its value is copied first.
  if (others == 0)
    schema.stable_erase("type");
  else
    schema["type"] = json::Value(*other);
  schema["nullable"] = true;
}

// A choice between one schema and null becomes that schema. Beside other members only: a choice
// that stands alone is understood.
void resolve_choice(json::Object& schema) {
  const std::string_view key = schema.contains("anyOf") ? "anyOf" : "oneOf";
  const json::Value* choices = schema.if_contains(key);
  if (schema.size() < 2 || !choices || !choices->is_array()) return;
  const json::Array& all = choices->get_array();
  const auto other = std::ranges::find_if_not(all, is_null_type);
  const auto nulls = std::ranges::count_if(all, is_null_type);
  if (other == all.end() || nulls + 1 != std::ssize(all) || !other->is_object()) return;
  // A copy, because erasing the choice destroys the list that holds it. Below, emplace leaves
  // members that are already there, so those beside the choice win.
  const json::Object chosen = other->get_object();
  schema.stable_erase(key);
  if (nulls > 0) schema["nullable"] = true;
  for (const auto& member : chosen) schema.emplace(member.key(), member.value());
  split_null_off(schema);
}

}  // namespace

bool remove_references(json::Object& schema) {
  const json::Value* found = schema.if_contains("$defs");
  // Copied before the erase below, which ends what `found` points to.
  const json::Object definitions =
      found && found->is_object() ? found->get_object() : json::Object();
  schema.stable_erase("$defs");
  json::Value root = std::move(schema);
  const bool all = inline_references(root, definitions, {});
  schema = std::move(root.get_object());
  if (!all && !definitions.empty()) schema["$defs"] = definitions;
  return all;
}

void make_single_typed(json::Value& value) {
  if (json::Array* items = value.if_array()) {
    for (json::Value& item : *items) make_single_typed(item);
  } else if (json::Object* schema = value.if_object()) {
    for (auto& member : *schema) make_single_typed(member.value());
    split_null_off(*schema);
    resolve_choice(*schema);
  }
}

}  // namespace orvane::json_schema
