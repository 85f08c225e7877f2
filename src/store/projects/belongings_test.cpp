/*
 * Checks the table list against the schema of the test database, then runs move and join on a few
 * rows. The first test reads table and column names from SQLite itself, so a new table or project
 * column makes it fail until the list knows it. The others set up rows that collide at the target
 * and look at what is left and where it points.
 */
#include "store/projects/belongings.h"

#include <gmock/gmock.h>

#include <set>

#include "store/test_database.h"

namespace orvane {
namespace {

// Finds columns by their ending, so that from_project_id and to_project_id of agent_messages are
// checked as well.
struct BelongingsTest : DatabaseTest {
  std::vector<std::string> columns(const std::string& table, std::string_view ending) {
    return db.all<std::string>("SELECT name FROM pragma_table_info(?1) WHERE name LIKE '%' || ?2", table, ending);
  }
};

TEST_F(BelongingsTest, NameEveryTableAndColumnOfTheSchema) {
  std::set<std::string> known, projects, workspaces, sessions;
  for (const belongings::Table& table : belongings::tables()) {
    const std::string name(table.name);
    known.insert(name);
    // Keys look like agent_messages.from_project_id. An entry without a column adds a key that
    // ends in the dot, which matches no real column.
    projects.insert(name + "." + std::string(table.project));
    workspaces.insert(name + "." + std::string(table.workspace));
    if (!table.of_session.empty()) sessions.insert(name);
  }
  const auto tables = db.all<std::string>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE '%fts%'"
      " AND name NOT LIKE 'sqlite_%' AND name <> 'refinery_schema_history'");
  // Fails both ways: for a table that the list lacks and for an entry whose table is gone.
  EXPECT_THAT(known, testing::UnorderedElementsAreArray(tables));

  // They refer to what may be gone, or are about projects themselves.
  const std::set<std::string> special = {"projects",        "purged_scopes",     "purged_sessions", "wiki_file_fingerprints",
                                         "sessions_kept_out", "workspace_grants"};
  for (const std::string& table : tables) {
    // Exempt from the column checks only; the comparison of names above covers these tables too.
    if (special.contains(table)) continue;
    for (const std::string& column : columns(table, "project_id"))
      EXPECT_TRUE(projects.contains(table + "." + column)) << table << " " << column;
    for (const std::string& column : columns(table, "workspace_id"))
      EXPECT_TRUE(workspaces.contains(table + "." + column)) << table << " " << column;
    // Without a condition for sessions, such a row would stay with the old project when
    // move_session takes its session away.
    if (!columns(table, "project_id").empty() && !columns(table, "session_id").empty()) {
      EXPECT_TRUE(sessions.contains(table)) << table;
    }
  }
}

TEST_F(BelongingsTest, MoveTakesAlongWhatWasNotedInBothPlaces) {
  const Scope api = add_project("work", {.name = "api"});
  const Uuid client = workspaces::get_or_create(db, "client"), session = add_session(api);
  // The project gets a mark in each workspace. The first would collide with the one in client, so
  // move drops it and a single row is left.
  for (const Uuid& workspace : {api.workspace, client})
    db.run("INSERT INTO profile_harvest_marks (workspace_id, project_id, observations_until, pages_until)"
           " VALUES (?1, ?2, 0, 0)",
           workspace, api.project);
  EXPECT_EQ(belongings::move(db, api, client).at("sessions"), 1);
  EXPECT_EQ(db.all<Uuid>("SELECT workspace_id FROM profile_harvest_marks"), std::vector{client});
  EXPECT_EQ(db.value<Uuid>("SELECT workspace_id FROM sessions WHERE id = ?1", session), client);
}

TEST_F(BelongingsTest, JoinLosesNothingAndFitsTheRest) {
  const Scope api = add_project("work", {.name = "api"}), old = add_project("default", {.name = "old-api"});
  const Uuid anna = add_user("anna"), session = add_session(old);
  db.run("UPDATE sessions SET display_name = 'the release'");
  for (const Scope& scope : {api, old}) {
    // `old` may write, `api` only read. The join raises the grant of `api` before it drops the
    // spare one, so one grant with write is expected.
    db.run("INSERT INTO project_grants VALUES (?1, ?2, ?3, ?4, NULL, 0)", scope.workspace, scope.project, anna,
           scope == old ? "write" : "read");
    // Both have a stream called main in the same checkout. The null owners count as equal because
    // the SQL compares them with IS, so the stream of `old` gets a new name and both remain.
    db.run("INSERT INTO workstreams VALUES (?3, ?1, ?2, 'r', 'w', NULL, 'main', '/', 0, 0, 0)", scope.workspace,
           scope.project, Uuid::generate());
    const Uuid page = Uuid::generate(), entity = Uuid::generate();
    // The paths differ, because join requires that a path does not have a latest page in both
    // projects.
    db.run("INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body_sha256, created_at, updated_at,"
           " body) VALUES (?1, ?2, ?3, ?4, '', 'semantic', x'', 0, 0, '')",
           page, scope.workspace, scope.project, scope == old ? "a.md" : "b.md");
    db.run("INSERT INTO entities VALUES (?1, ?2, ?3, 'redis', 0)", entity, scope.workspace, scope.project);
    db.run("INSERT INTO entity_page_links VALUES (?1, ?2, 0, NULL)", entity, page);
  }
  EXPECT_EQ(belongings::join(db, old, api).at("sessions"), 1);
  EXPECT_EQ(db.all<std::string>("SELECT level FROM project_grants"), std::vector<std::string>{"write"});
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM workstreams WHERE project_id = ?1", api.project), 2);
  // Both projects know redis. The link of `old` is copied to the entity of `api`, which then has
  // links to b.md and a.md. A third link would mean that the second entity had survived.
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM entity_page_links l JOIN entities e ON e.id = l.entity_id"
                          " JOIN pages p ON p.id = l.page_id AND p.project_id = e.project_id"),
            2);
  // Fails if the name was lost, and also if project or workspace was not changed along with it.
  EXPECT_EQ(db.value<std::string>("SELECT display_name FROM sessions WHERE id = ?1 AND project_id = ?2"
                                  " AND workspace_id = ?3", session, api.project, api.workspace),
            "the release");
  // No page may hang on the emptied project any more: a.md and b.md both outlast its deletion.
  EXPECT_EQ(db.run("DELETE FROM projects WHERE id = ?1", old.project), 1);
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM pages"), 2);
}

}  // namespace
}  // namespace orvane
