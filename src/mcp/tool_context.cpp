/*
 * Works out whose data a call may see and puts the outcome of a project lookup into words. The
 * members of ToolContext derive a reader, an operator check and a session id from the caller's
 * identity. The free functions take a resolved scope or a ScopeError and make JSON, an error for
 * the client or a warning in the log of it.
 */
#include "mcp/tool_context.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/log.h"
#include "store/projects/listing.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {

constexpr log::Target log_server{"orvane_mcp::server"};

Reader ToolContext::reader() const {
  return Reader::of(caller, viewer, config.slots);
}

void ToolContext::require_operator() const {
  if (const auto refusal = auth.refuses_as_operator(caller))
    throw Error(Error::invalid_request, std::string(*refusal));
}

std::optional<Uuid> ToolContext::own_session(db::Connection& db) const {
  // Without a session key the store is not asked at all.
  if (key.session.empty()) return std::nullopt;
  return sessions::id_for(db, key.session, reader().sessions);
}

json::Object json_of(const ResolvedScope& scope) {
  return {{"workspace", scope.workspace},
          {"project", scope.project},
          {"resolved_by", record::name(scope.source)}};
}

Error refusal_of(const ScopeError& error, std::string_view what) {
  // A forbidden project is told as an internal error, all other kinds as invalid parameters.
  const bool is_forbidden = error.kind() == ScopeError::Kind::forbidden;
  return Error(is_forbidden ? Error::internal : Error::invalid_params,
               fmt::format("{}{}", what, error.what()));
}

Error refusal_of(const ScopeError& error, const ToolContext& context) {
  using enum ScopeError::Kind;
  constexpr std::int64_t most_choices = 20;
  // A list of projects helps only where a name was not found. Other kinds, forbidden among them,
  // go to the overload above and get no list.
  const bool is_unknown = error.kind() == workspace_not_found || error.kind() == project_not_found ||
                          error.kind() == project_not_found_anywhere;
  if (!is_unknown) return refusal_of(error);
  // Asked for with the call's own viewer, and at most 20. If none come back, the message stands
  // alone, without an empty list behind it.
  const auto choices =
      context.store.read([&](db::Connection& db) { return projects::labels(db, context.viewer, most_choices); });
  return Error(Error::invalid_params,
               choices.empty() ? error.what()
                               : fmt::format("{}. There are (workspace/project, the latest first): {}", error.what(),
                                             fmt::join(choices, ", ")));
}

void warn_if_guessed(const ResolvedScope& scope, const ToolContext& context) {
  // These two sources are the guesses. A project found in any other way is not worth a warning.
  if (scope.source != ScopeSource::startup_seed &&
      scope.source != ScopeSource::fallback_after_mismatch)
    return;
  log_server.warn(
      "unscoped MCP read resolved by fallback, not by the caller's hook session; static MCP "
      "clients should pass workspace + project explicitly",
      {{"resolved_by", record::name(scope.source)},
       {"has_session_id", !context.key.session.empty()},
       {"workspace_id", scope.ids.workspace.text()},
       {"project_id", scope.ids.project.text()}});
}

}  // namespace orvane::mcp
