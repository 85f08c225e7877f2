#include "mcp/tool.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/embedded.h"
#include "base/text.h"
#include "mcp/brief_definition.h"

namespace orvane::mcp {
namespace {

// "sessionId" and "session-id" are "session_id".
std::string in_snake_case(std::string_view name) {
  std::string snake;
  for (const char c : name) {
    const bool is_capital = c >= 'A' && c <= 'Z';
    if (is_capital && !snake.empty()) snake += '_';
    snake += c == '-' ? '_' : is_capital ? static_cast<char>(c - 'A' + 'a') : c;
  }
  return snake;
}

// Models write the names of arguments as other programs have them. A tool that only reads would skip such a one, and
// answer another question. Returns nothing where all are written as they should be.
std::optional<json::Value> in_our_spelling(const json::Value& given, const record::Table& table) {
  const json::Object* members = given.if_object();
  if (!members) return std::nullopt;
  const auto is_known = [&](std::string_view name) {
    return std::ranges::any_of(table.fields(), [&](const record::Field& field) { return field.is_named(name); });
  };
  std::optional<json::Value> renamed;
  for (const auto& member : *members) {
    const std::string name = in_snake_case(member.key());
    if (is_known(member.key()) || !is_known(name) || members->contains(name)) continue;
    if (!renamed) renamed = given;
    // Of two that mean the same, one stays unknown.
    if (renamed->get_object().emplace(name, member.value()).second) renamed->get_object().stable_erase(member.key());
  }
  return renamed;
}

}  // namespace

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
    const auto renamed = in_our_spelling(given, table);
    table.read(renamed ? *renamed : given, record, source);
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
