// JSON Schema for services that take only a part of it.
#pragma once

#include "base/json.h"

namespace orvane::json_schema {

// Puts definitions in place of the references to them. What stands beside a reference counts more
// than what the definition says. Returns false when a reference had to stay, to a type that holds
// itself or to something else than a definition: the definitions then stay too.
bool remove_references(json::Object& schema);

// {"type": ["integer", "null"]} becomes {"type": "integer", "nullable": true}, and a choice between
// one schema and null becomes that schema.
void make_single_typed(json::Value& schema);

}  // namespace orvane::json_schema
