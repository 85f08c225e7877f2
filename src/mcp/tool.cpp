#include "mcp/tool.h"

#include <fmt/format.h>

#include "base/embedded.h"
#include "base/text.h"
#include "mcp/brief_definition.h"

namespace orvane::mcp {

Tool::Tool(std::string_view name, std::string_view title, Effects effects,
           const record::Table& arguments, Run run)
    : name_(name), effects_(effects), run_(std::move(run)) {
  json::Object schema = record::schema_document(arguments).as_object();
  schema.stable_erase("title");
  const std::string_view words = embedded::text(fmt::format("mcp/tools/{}.md", name));
  const std::size_t end_of_first = words.find("\n\n");
  definition_ = {
      {"name", name},
      {"description", text::trim(words.substr(end_of_first))},
      {"inputSchema", std::move(schema)},
      {"annotations",
       {{"title", title},
        {"readOnlyHint", effects.reads_only},
        {"destructiveHint", effects.destroys},
        {"idempotentHint", effects.repeats_harmlessly},
        {"openWorldHint", effects.reaches_out}}},
  };
  brief_definition_ = mcp::brief_definition(definition_, words.substr(0, end_of_first));
}

void Tool::read_arguments(const json::Value& given, const record::Table& table, void* record,
                          record::Source source) {
  try {
    table.read(given, record, source);
  } catch (const record::Error& error) {
    throw BadArguments(fmt::format("failed to deserialize parameters: {}{}", error.what(),
                                   error.where().empty() ? "" : fmt::format(" (at `{}`)", error.where())));
  }
}

bool asks_for_help(json::Value& arguments) {
  // Gemini CLI puts it into the schema of every tool, and sends on what its model fills in.
  static constexpr std::string_view added_by_clients[] = {"wait_for_previous"};
  json::Object* members = arguments.if_object();
  if (!members) return false;
  for (const std::string_view name : added_by_clients) members->stable_erase(name);
  const json::Value* found = members->if_contains("help");
  if (!found) return false;
  // Some clients fill in every argument that there is.
  const bool is_wanted = !found->is_null() && *found != false;
  members->stable_erase("help");
  return is_wanted;
}

bool takes_scope(const json::Object& definition) {
  const json::Value* schema = definition.if_contains("inputSchema");
  const json::Value* arguments = schema ? json::find(*schema, "properties") : nullptr;
  const auto takes = [&](std::string_view workspace, std::string_view project) {
    return arguments && json::find(*arguments, workspace) && json::find(*arguments, project);
  };
  return takes("workspace", "project") || takes("from_workspace", "from_project");
}

}  // namespace orvane::mcp
