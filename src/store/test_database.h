// For tests: an empty database in memory, and rows to begin with.
#pragma once

#include <gtest/gtest.h>

#include "store/migrations.h"
#include "store/projects/projects.h"
#include "store/projects/workspaces.h"

namespace orvane {

struct DatabaseTest : testing::Test {
  db::Connection db{":memory:", db::Connection::Mode::create};

  DatabaseTest() {
    migrations::run(db);
    db.script("PRAGMA foreign_keys = ON");
  }

  Uuid add_user(std::string_view name) {
    const Uuid id = Uuid::generate();
    db.run("INSERT INTO users (id, username, created_at) VALUES (?1, ?2, 0)", id, name);
    return id;
  }
  // Calling it again with the same workspace name puts the new project into the existing
  // workspace, so a test can build several projects side by side.
  Scope add_project(std::string_view workspace, const projects::NewProject& project,
                    AccessMode mode = AccessMode::open) {
    const Uuid id = workspaces::get_or_create(db, workspace);
    return {id, projects::create(db, id, project, mode)};
  }
  Uuid add_session(const Scope& scope) {
    const Uuid id = Uuid::generate();
    db.run(
        "INSERT INTO sessions (id, workspace_id, project_id, agent_kind, started_at)"
        " VALUES (?1, ?2, ?3, 'other', 0)",
        id, scope.workspace, scope.project);
    return id;
  }
};

}  // namespace orvane
