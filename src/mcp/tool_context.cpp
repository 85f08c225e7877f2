#include "mcp/tool_context.h"

#include <fmt/format.h>

#include "base/log.h"
#include "core/agent_kind.h"
#include "core/page_path.h"

namespace orvane::mcp {

constexpr log::Target log_server{"orvane_mcp::server"};

std::optional<Uuid> ToolContext::session() const {
  if (key.session.empty()) return std::nullopt;
  return session_uuid_from_native(key.session);
}

Reader ToolContext::reader() const {
  std::optional<std::string> slots(page_path::slots);
  if (config.slots.per_user) {
    const auto own = caller.actor.slot_namespace();
    slots = own ? std::optional(fmt::format("{}{}/", page_path::slots, *own)) : std::nullopt;
  }
  return {viewer, {.owner = caller.actor.identity_key()}, std::move(slots)};
}

json::Object json_of(const ResolvedScope& scope) {
  return {{"workspace", scope.workspace},
          {"project", scope.project},
          {"resolved_by", record::name(scope.source)}};
}

void warn_if_guessed(const ResolvedScope& scope, const ToolContext& context) {
  if (scope.source != ScopeSource::startup_seed &&
      scope.source != ScopeSource::fallback_after_mismatch)
    return;
  log_server.warn(
      "unscoped MCP read resolved by fallback, not by the caller's hook session; static MCP "
      "clients should "
      "pass workspace + project explicitly",
      {{"resolved_by", record::name(scope.source)},
       {"has_session_id", !context.key.session.empty()},
       {"workspace_id", scope.ids.workspace.text()},
       {"project_id", scope.ids.project.text()}});
}

}  // namespace orvane::mcp
