#include "mcp/tool.h"

#include <fmt/format.h>

#include "base/embedded.h"
#include "base/text.h"

namespace orvane::mcp {

Tool::Tool(std::string_view name, std::string_view title, Effects effects,
           const record::Table& arguments, Run run)
    : name_(name), reads_only_(effects.reads_only), run_(std::move(run)) {
  json::Object schema = record::schema_document(arguments).as_object();
  schema.stable_erase("title");
  definition_ = {
      {"name", name},
      {"description", text::trim(embedded::text(fmt::format("mcp/tools/{}.md", name)))},
      {"inputSchema", std::move(schema)},
      {"annotations",
       {{"title", title},
        {"readOnlyHint", effects.reads_only},
        {"destructiveHint", effects.destroys},
        {"idempotentHint", effects.repeats_harmlessly},
        {"openWorldHint", effects.reaches_out}}},
  };
}

bool Tool::takes_scope() const {
  const json::Object& arguments = definition_.at("inputSchema").at("properties").as_object();
  return arguments.contains("workspace") && arguments.contains("project");
}

void Tool::read_arguments(const json::Value& given, const record::Table& table, void* record) {
  try {
    table.read(given, record, record::Source::json);
  } catch (const record::Error& error) {
    throw BadArguments(fmt::format("failed to deserialize parameters: {}", error.what()));
  }
}

}  // namespace orvane::mcp
