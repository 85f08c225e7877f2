// For tests: a project, and pages in it.
#pragma once

#include "store/pages/pages.h"
#include "store/test_database.h"

namespace orvane {

// Gives each test its own project and helpers that write rows into it. Pages go through the real
// pages::write, while observations are inserted directly.
struct PagesTest : DatabaseTest {
  const Scope scope = add_project("default", {.name = "api"});
  // Moved on by write() before each use, so the first page is stamped one microsecond later than
  // this.
  Micros now = now_micros();

  pages::NewPage page(std::string path, std::string body = "text",
                      json::Value frontmatter = json::Object()) {
    return {.scope = scope,
            .path = std::move(path),
            .title = "Title",
            .body = std::move(body),
            .frontmatter = std::move(frontmatter)};
  }
  // Each a microsecond after the one before.
  Uuid write(pages::NewPage page) { return pages::write(db, std::move(page), ++now); }

  // Only the session and the trust class vary, since the title and body are empty and the time is
  // 0.
  Uuid add_observation(const Uuid& session, TrustClass trust = TrustClass::model_generated) {
    const Uuid id = Uuid::generate();
    db.run(
        "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
        " created_at, trust_class) VALUES (?1, ?2, ?3, ?4, 'user-prompt', '', '', 0, ?5)",
        id, session, scope.workspace, scope.project, record::name(trust));
    return id;
  }

  // The table name becomes part of the SQL text, so pass a plain table name.
  int count(std::string_view table) {
    return db.value<int>(fmt::format("SELECT COUNT(*) FROM {}", table));
  }
};

}  // namespace orvane
