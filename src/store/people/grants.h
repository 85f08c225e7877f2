// Grants admit people to projects that are closed to others (store/access.h): to one project, or to
// all that a workspace has and will have. Of two the higher counts. Whoever made a project holds it
// like a grant, until that is changed or taken.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"
#include "store/access.h"

namespace orvane::grants {

struct Target {
  Uuid user;
  Uuid workspace;
  std::optional<Uuid> project{};  // without one, the whole workspace
};

// What the user held there before; nothing is written when that is the same.
std::optional<Access> give(db::Connection& db, const Target& target, Access level,
                           const std::optional<Uuid>& by, Micros now);
// What was taken away.
std::optional<Access> take(db::Connection& db, const Target& target, const std::optional<Uuid>& by,
                           Micros now);

// --- Lists, in the order of their names ----------------------------------------------------------

struct ProjectGrant {
  std::string username;
  std::string workspace;
  std::string project;
  Access level{};
  static const record::Table& table();
};

struct WorkspaceGrant {
  std::string username;
  std::string workspace;
  Access level{};
  static const record::Table& table();
};

struct Grants {
  std::vector<ProjectGrant> projects;
  std::vector<WorkspaceGrant> workspaces;
  static const record::Table& table();
};

Grants all(db::Connection& db);
Grants of_user(db::Connection& db, const Uuid& user);
// All that reach the project.
Grants on_project(db::Connection& db, const Scope& project);

}  // namespace orvane::grants
