/*
 * Finds which schema flavour a URL's query asks for, and rewrites the schema of a tool's arguments
 * as far as that flavour needs.
 */
#include "mcp/schema_flavor.h"

#include <algorithm>

#include "base/json_schema.h"
#include "base/text.h"

namespace orvane::mcp {

const record::Names& names_of(SchemaFlavor) {
  using enum SchemaFlavor;
  // There is no entry for as_declared, so it cannot be asked for by name.
  static const record::Names names(
      "SchemaFlavor",
      {{moonshot, "moonshot", {}, "Drop root-level `anyOf`/`oneOf`/`allOf` (Moonshot)"},
       {bedrock, "bedrock", {}, "Same rewrite, for Bedrock-backed clients"},
       {gemini,
        "gemini",
        {"vertex"},
        "The above, plus nullable unions collapsed to a single `type` plus `nullable: true` (Gemini / "
        "Vertex)"}});
  return names;
}

SchemaFlavor flavor_of(std::string_view query) {
  constexpr std::string_view name = "flavor=";
  // Begins with the lowest flavour, so an unknown name, which counts as as_declared, never undoes
  // one that was found. Pieces are compared as they stand, without decoding percent signs.
  SchemaFlavor result = SchemaFlavor::as_declared;
  for (const std::string_view piece : text::split(query, '&'))
    if (piece.starts_with(name))
      result = std::max(result, record::find<SchemaFlavor>(piece.substr(name.size()))
                                    .value_or(SchemaFlavor::as_declared));
  return result;
}

json::Object in_flavor(json::Object schema, SchemaFlavor flavor) {
  if (flavor == SchemaFlavor::as_declared) return schema;
  for (const std::string_view choice : {"anyOf", "oneOf", "allOf"}) schema.stable_erase(choice);
  // For Moonshot alone, although Gemini ranks higher: a schema for Gemini keeps its references.
  if (flavor == SchemaFlavor::moonshot) json_schema::remove_references(schema);
  if (flavor == SchemaFlavor::gemini) {
    // make_single_typed works on a Value, so the object is moved into one and back out, without a
    // copy.
    json::Value root = std::move(schema);
    json_schema::make_single_typed(root);
    schema = std::move(root.get_object());
  }
  return schema;
}

}  // namespace orvane::mcp
