#include "hooks/project_route.h"

#include "base/http_input.h"
#include "hooks/project.h"
#include "hooks/query.h"
#include "store/projects/scope.h"
#include "store/sessions/listing.h"

namespace orvane::hooks {
namespace {

http::Response refuse(const std::exception& error) {
  return http::Response::json({{"error", error.what()}}, 403);
}

}  // namespace

ProjectAnswer project_at(std::string_view query, const Viewer& viewer,
                         const ContextServices& services) {
  const Place place = place_in(query);
  const Ground ground = services.ground();
  const auto known = services.store.read([&](db::Connection& db) -> std::optional<ProjectAnswer> {
    const auto found = find_project(db, place, viewer, ground);
    if (!found) return std::nullopt;
    return ProjectAnswer{found->workspace_name, found->name, found->scope.project.text(), {},
                         sessions::is_used(db, found->scope)};
  });
  if (known) return *known;
  // Its name depends on those that are taken. Making it tells, and is undone.
  return services.store.write("foresee_project", [&](db::Connection& db) {
    const auto made = projects::require(db, find_or_make_project(db, place, viewer, ground));
    db.roll_back_at_end();
    return ProjectAnswer{made.workspace_name, made.name, {}, made.repo_path.value_or(""), false};
  });
}

const record::Table& ProjectAnswer::table() {
  static const auto table = record::Table::of<ProjectAnswer>("ProjectAnswer", {
      record::required<&ProjectAnswer::workspace>("workspace"),
      record::required<&ProjectAnswer::project>("project"),
      record::optional<&ProjectAnswer::project_id>("project_id"),
      record::optional<&ProjectAnswer::directory>("directory"),
      record::defaulted<&ProjectAnswer::is_used>("is_used"),
  });
  return table;
}

http::Response answer_project(const http::Request& request, const ContextServices& services) {
  try {
    const Viewer viewer = services.reader_of(caller_of(request)).viewer;
    return http::Response::json(record::to_json(project_at(request.query, viewer, services)));
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  } catch (const AliasError& error) {
    return refuse(error);
  } catch (const ScopeError& error) {
    return refuse(error);
  } catch (const StoreError& error) {
    if (error.kind() != StoreError::Kind::forbidden) throw;
    return refuse(error);
  }
}

}  // namespace orvane::hooks
