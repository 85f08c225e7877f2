// Clients pass the schemas of the tools' arguments on to their model's provider, and some providers
// take only a part of JSON Schema. "?flavor=gemini" in a client's URL, or the server's
// configuration, asks for schemas that they take. The arguments themselves are read the same way
// for everybody.
#pragma once

#include <string_view>

#include "base/json.h"
#include "base/record.h"

namespace orvane::mcp {

// A later one counts more where several are asked for.
enum class SchemaFlavor {
  as_declared,
  bedrock,   // no choices at the root
  moonshot,  // nor references
  gemini,    // nor lists of types: `nullable` says what may be null
};

// Those that can be asked for.
const record::Names& names_of(SchemaFlavor);

SchemaFlavor flavor_of(std::string_view query);

json::Object in_flavor(json::Object schema, SchemaFlavor flavor);

}  // namespace orvane::mcp
