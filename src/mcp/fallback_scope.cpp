#include "mcp/fallback_scope.h"

#include <algorithm>
#include <optional>
#include <string>

#include "base/text.h"
#include "base/url.h"

namespace orvane::mcp {
namespace {

constexpr std::string_view workspace_header = "x-memory-actor-fallback-workspace";
constexpr std::string_view project_header = "x-memory-actor-fallback-project";
constexpr std::string_view place_header = "x-memory-actor-fallback-place";

bool names_scope(const json::Object& arguments) {
  // With these values the arguments say no more than without them.
  static const json::Object defaults = {{"workspace", nullptr},      {"project", nullptr},
                                        {"from_workspace", nullptr}, {"from_project", nullptr},
                                        {"project_id", nullptr},     {"scopes", json::Array()},
                                        {"global", false},           {"scope", "project"}};
  return std::ranges::any_of(defaults, [&](const auto& entry) {
    const json::Value* given = arguments.if_contains(entry.key());
    return given && !given->is_null() && *given != entry.value();
  });
}

std::optional<std::string> told(std::string_view header, const http::Request& request) {
  const std::string name = percent_decode(request.headers.find_text(header).value_or(""));
  return text::is_blank(name) || !text::is_valid_utf8(name) ? std::nullopt : std::optional(name);
}

}  // namespace

void add_missing_scope(json::Value& arguments, std::string_view workspace,
                       std::string_view project) {
  json::Object* named = arguments.if_object();
  if (!named || names_scope(*named)) return;
  (*named)["workspace"] = workspace;
  (*named)["project"] = project;
}

void add_missing_scope(json::Value& arguments, const http::Request& request) {
  const auto workspace = told(workspace_header, request);
  const auto project = told(project_header, request);
  if (workspace && project) add_missing_scope(arguments, *workspace, *project);
}

std::optional<std::string> launch_place(const json::Value& arguments,
                                        const http::Request& request) {
  const auto workspace = told(workspace_header, request);
  const auto project = told(project_header, request);
  const auto place = request.headers.find_text(place_header);
  if (!workspace || !project || !place || json::text_of(arguments, "workspace") != *workspace ||
      json::text_of(arguments, "project") != *project)
    return std::nullopt;
  return std::string(*place);
}

void say_fallback_scope(http::Headers& headers, std::string_view workspace,
                        std::string_view project, std::string_view place) {
  headers.add(workspace_header, percent_encode(workspace));
  headers.add(project_header, percent_encode(project));
  headers.add(place_header, place);
}

}  // namespace orvane::mcp
