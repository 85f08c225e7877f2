// JSON Schema as services take it that hold a model to it: each of them knows only a part.
#pragma once

#include <string_view>

#include "base/json.h"

namespace orvane::llm {

// For OpenAI and those who follow it: closed objects of which every member is required. Records
// must therefore take null wherever the schema allows it.
json::Value strict_schema(json::Value schema);

// For Google's models: without references, one type for each value, and nothing that they don't
// know. Throws an LlmError for a type that holds itself.
json::Value gemini_schema(json::Value schema);

}  // namespace orvane::llm
