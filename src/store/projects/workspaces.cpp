/*
 * Stores workspaces as an id and a name, and finds them by either. New rows come from
 * get_or_create, which generates the id, or from restore, which is given one; both go through
 * insert. A rename also leaves traces for each project in the workspace, so that lookups by the
 * former name can follow.
 */
#include "store/projects/workspaces.h"

#include <fmt/format.h>

#include "base/text.h"
#include "base/time.h"
#include "store/errors.h"
#include "store/projects/successor.h"

namespace orvane::workspaces {
namespace {

void insert(db::Connection& db, const Uuid& id, std::string_view name) {
  db.run("INSERT INTO workspaces (id, name, created_at) VALUES (?1, ?2, ?3)", id, name,
         now_micros());
}

using Kind = StoreError::Kind;

void check_name(std::string_view name) {
  if (text::is_blank(name))
    throw StoreError(Kind::invalid_workspace_name, "workspace name must not be empty or all whitespace");
  if (name.find('/') != name.npos)
    throw StoreError(Kind::invalid_workspace_name, "workspace name must not contain '/'");
}

}  // namespace

std::optional<Uuid> find(db::Connection& db, std::string_view name) {
  return db.one<Uuid>("SELECT id FROM workspaces WHERE name = ?1", name);
}

std::optional<std::string> name_of(db::Connection& db, const Uuid& workspace) {
  return db.one<std::string>("SELECT name FROM workspaces WHERE id = ?1", workspace);
}

std::vector<Workspace> all(db::Connection& db) {
  std::vector<Workspace> workspaces;
  for (const db::Row& row : db.query("SELECT id, name FROM workspaces ORDER BY name"))
    workspaces.push_back({row.get<Uuid>(0), row.get<std::string>(1)});
  return workspaces;
}

// The name is checked only when a workspace has to be made; one that exists is returned as it is.
Uuid get_or_create(db::Connection& db, std::string_view name) {
  if (const auto existing = find(db, name)) return *existing;
  check_name(name);
  const Uuid id = Uuid::generate();
  insert(db, id, name);
  return id;
}

void rename(db::Connection& db, const Uuid& workspace, std::string_view requested) {
  const std::string_view name = text::trim(requested);
  check_name(name);
  // Each project carries the name of its workspace, so they are read before the update: afterwards
  // the former name could no longer be noted.
  std::vector<projects::Project> former = projects::all(db);
  std::erase_if(former, [&](const projects::Project& project) { return project.scope.workspace != workspace; });
  try {
    // No row changed means that the id is gone.
    if (db.run("UPDATE workspaces SET name = ?2 WHERE id = ?1", workspace, name) == 0)
      throw StoreError(Kind::not_found,
                       fmt::format("workspace id {} no longer exists (race with delete)", workspace.text()));
  } catch (const db::Error& error) {
    // A broken constraint is reported as a taken name; other database errors go on unchanged.
    if (!error.is_constraint()) throw;
    throw StoreError(Kind::workspace_name_taken, name);
  }
  // Each project is its own heir. note_successor compares it with its present state, so this has
  // to follow the update.
  for (const projects::Project& project : former) projects::note_successor(db, project, project.scope.project);
}

void remove_empty(db::Connection& db, const Uuid& workspace) {
  // Check and deletion are one statement, so no project can be added between them.
  db.run(
      "DELETE FROM workspaces WHERE id = ?1"
      " AND NOT EXISTS (SELECT 1 FROM projects WHERE workspace_id = ?1)",
      workspace);
}

// Restoring twice does no harm: the same id with the same name is left alone, and only a different
// name fails.
void restore(db::Connection& db, const Workspace& workspace) {
  const auto name = name_of(db, workspace.id);
  if (!name) return insert(db, workspace.id, workspace.name);
  if (*name == workspace.name) return;
  throw StoreError(
      StoreError::Kind::duplicate,
      fmt::format("workspace id {} already exists as name '{}', not manifest name '{}'",
                  workspace.id.text(), *name, workspace.name));
}

Uuid restore_or_join(db::Connection& db, const Workspace& workspace) {
  // The id counts before the name. If id 1 is stored as b and the files call it a, this returns 1
  // and leaves b, where restore would throw.
  if (name_of(db, workspace.id)) return workspace.id;
  if (const auto namesake = find(db, workspace.name)) return *namesake;
  restore(db, workspace);
  return workspace.id;
}

}  // namespace orvane::workspaces
