/*
 * Answers which project a checkout belongs to, without creating one. The query becomes a place and
 * the caller a worker, and both go with the server's ground into one decision inside a read of the
 * store. An existing project comes back with its id, while one still to be made is described by
 * what it would be called. The HTTP handler wraps this and turns refusals into responses.
 */
#include "hooks/project_route.h"

#include "base/http_input.h"
#include "hooks/query.h"
#include "store/projects/scope.h"
#include "store/sessions/listing.h"

namespace orvane::hooks {
namespace {

http::Response refuse(const std::exception& error) {
  return http::Response::json({{"error", error.what()}}, 403);
}

}  // namespace

ProjectAnswer project_at(std::string_view query, const Caller& caller, const ContextServices& services) {
  const work::Place place = place_in(query);
  const work::Worker worker = services.auth.worker_of(caller);
  const work::Ground ground = services.ground();
  return services.store.read([&](db::Connection& db) -> ProjectAnswer {
    const work::Decision decision = work::decide(db, place, worker, ground);
    using enum work::Decision::What;
    if (decision.what != to_make) {
      const projects::Project project = work::readable(db, decision, place, worker);
      return {project.workspace_name, project.name, project.scope.project.text(), {}, sessions::is_used(db, project.scope), decision.why};
    }
    const std::string directory = decision.directory.value_or("");
    const auto like = decision.project ? std::optional(decision.project->scope.project) : std::nullopt;
    // The empty id is how the asker tells a project to come from one that exists. `is_used` has to
    // be given as false here, because its default is true.
    return {decision.workspace, decision.name, {}, directory, false, decision.why, scope::Beginning{directory, like}};
  });
}

const record::Table& ProjectAnswer::table() {
  static const auto table = record::Table::of<ProjectAnswer>("ProjectAnswer", {
      record::required<&ProjectAnswer::workspace>("workspace"),
      record::required<&ProjectAnswer::project>("project"),
      record::optional<&ProjectAnswer::project_id>("project_id"),
      record::optional<&ProjectAnswer::directory>("directory"),
      record::defaulted<&ProjectAnswer::is_used>("is_used"),
      record::defaulted<&ProjectAnswer::why>("why"),
  });
  return table;
}

http::Response answer_project(const http::Request& request, const ContextServices& services) {
  try {
    return http::Response::json(record::to_json(project_at(request.query, caller_of(request), services)));
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  } catch (const AliasError& error) {
    return refuse(error);
  } catch (const ScopeError& error) {
    return refuse(error);
  } catch (const StoreError& error) {
    // Other kinds of store errors aren't refusals, so they leave this handler as exceptions
    // instead of passing for a 403.
    if (error.kind() != StoreError::Kind::forbidden) throw;
    return refuse(error);
  }
}

}  // namespace orvane::hooks
