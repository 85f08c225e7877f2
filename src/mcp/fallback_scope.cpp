#include "mcp/fallback_scope.h"

#include <algorithm>
#include <optional>
#include <string>

#include "base/text.h"
#include "base/url.h"

namespace orvane::mcp {
namespace {

bool names_scope(const json::Object& arguments) {
  // With these values the arguments say no more than without them.
  static const json::Object defaults = {{"workspace", nullptr},  {"project", nullptr},
                                        {"project_id", nullptr}, {"scopes", json::Array()},
                                        {"global", false},       {"scope", "project"}};
  return std::ranges::any_of(defaults, [&](const auto& entry) {
    const json::Value* given = arguments.if_contains(entry.key());
    return given && !given->is_null() && *given != entry.value();
  });
}

}  // namespace

void add_missing_scope(json::Value& arguments, const http::Request& request) {
  const auto told = [&](std::string_view header) {
    const std::string name = percent_decode(request.headers.find_text(header).value_or(""));
    return text::is_blank(name) || !text::is_valid_utf8(name) ? std::nullopt : std::optional(name);
  };
  const auto workspace = told("x-memory-actor-fallback-workspace");
  const auto project = told("x-memory-actor-fallback-project");
  json::Object* named = arguments.if_object();
  if (!workspace || !project || !named || names_scope(*named)) return;
  (*named)["workspace"] = *workspace;
  (*named)["project"] = *project;
}

}  // namespace orvane::mcp
