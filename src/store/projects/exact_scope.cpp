/*
 * Resolves a workspace and either a project's name or its id to one project, or throws a
 * ScopeError that says which part failed. Canonical, legacy and former names are not accepted; a
 * former name serves the error text and nothing else.
 */
#include "store/projects/exact_scope.h"

#include <fmt/format.h>

#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"

namespace orvane::scope {
namespace {

using Kind = ScopeError::Kind;

// Gives the end of an error message, or an empty string when nothing took over from that name.
std::string advice(db::Connection& db, std::string_view workspace, const std::string& project) {
  const auto heir = projects::successor(db, workspace, project);
  return heir ? fmt::format("; what was called so is '{}/{}' now", heir->workspace_name, heir->name) : "";
}

}  // namespace

projects::Project exactly(db::Connection& db, const ExactName& name) {
  if (name.project && name.project_id)
    throw ScopeError(Kind::invalid_name, std::string_view("project and project_id are mutually exclusive"));
  if (!name.project && !name.project_id)
    throw ScopeError(Kind::invalid_name, std::string_view("either project or project_id is required"));
  const std::string& called = name.project ? *name.project : *name.project_id;
  const auto id = name.project_id ? Uuid::parse(*name.project_id) : std::nullopt;
  if (name.project_id && !id)
    throw ScopeError(Kind::invalid_name, std::string_view(fmt::format("invalid project id: {}", called)));

  const auto workspace = workspaces::find(db, name.workspace);
  if (!workspace) throw ScopeError(Kind::workspace_not_found, name.workspace);
  // An id is looked up across workspaces, hence the comparison below: an id from another workspace
  // is reported as not found, like an unknown one.
  auto found = id ? projects::get(db, *id) : projects::find_exactly(db, *workspace, called);
  if (found && found->scope.workspace == *workspace) return std::move(*found);
  throw ScopeError(Kind::project_not_found, called, name.workspace, advice(db, name.workspace, called));
}

}  // namespace orvane::scope
