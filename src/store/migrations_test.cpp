/*
 * Runs the migrations on an in-memory database and checks both how they are applied and what the
 * finished schema enforces. MigrationsTest starts with an empty database, so its tests choose when
 * to call run and can put obstacles in the way first. SchemaTest builds on it: its constructor
 * migrates, turns foreign keys on and inserts one workspace, project and session, to which the
 * rows of its tests refer. GoogleTest makes a new fixture for each test, so nothing carries over
 * from one to the next.
 */
#include "store/migrations.h"

#include <gmock/gmock.h>

#include "base/error.h"
#include "core/agent_kind.h"
#include "store/errors.h"

namespace orvane {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

struct MigrationsTest : testing::Test {
  db::Connection db{":memory:", db::Connection::Mode::create};
};

TEST_F(MigrationsTest, RunOnceForEachDatabase) {
  EXPECT_EQ(migrations::applied_version(db), 0);
  migrations::run(db);
  const auto count = [&] { return db.value<int>("SELECT COUNT(*) FROM refinery_schema_history"); };
  const int applied = count();
  migrations::run(db);
  EXPECT_EQ(migrations::applied_version(db), migrations::newest_version());
  // The version alone would not show a second run that recorded steps again, since the highest
  // number would stay the same; the row count does.
  EXPECT_EQ(count(), applied);
}

TEST_F(MigrationsTest, AFailureLeavesTheDatabaseAsItWas) {
  // Takes a name that step V112 needs, so that run fails only after lower-numbered steps have done
  // their work. The version of 0 afterwards shows that those steps are undone too, not just the
  // one that failed.
  db.script("CREATE TABLE page_sources (in_the_way)");
  try {
    migrations::run(db);
    FAIL();
  } catch (const StoreError& error) {
    EXPECT_STREQ(error.what(), "migration: error applying update");
    EXPECT_THAT(describe(error), EndsWith("V112__page_sources: table page_sources already exists"));
  }
  EXPECT_EQ(migrations::applied_version(db), 0);

  // The same connection must be able to migrate once the obstacle is gone, so the failed run may
  // leave neither an open transaction nor half of its tables behind.
  db.script("DROP TABLE page_sources");
  migrations::run(db);
  EXPECT_EQ(migrations::applied_version(db), migrations::newest_version());
}

TEST_F(MigrationsTest, AForeignHistoryIsRefused) {
  struct Case {
    const char* change;
    StoreError::Kind kind;
    const char* text;
  };
  // Each change spoils a complete history in one way: a step beyond the newest, a hole below later
  // steps, and a step with another checksum. The first text stops before the number of the newest
  // step, so that adding a migration doesn't break the test.
  const Case cases[] = {
      {"INSERT INTO refinery_schema_history VALUES (1000, 'x', '', '0')",
       StoreError::Kind::data_schema_ahead,
       "has migration V1000 (x) applied, but this build only ships migrations through V"},
      {"DELETE FROM refinery_schema_history WHERE version = 51",
       StoreError::Kind::migration_history_gap,
       "migration V51 (sessions_zcode_agent_kind) is not recorded, but a later migration is"},
      {"UPDATE refinery_schema_history SET checksum = '0' WHERE version = 2",
       StoreError::Kind::migration,
       "migration: applied migration V02__handoffs is different than filesystem one V02__handoffs"},
  };
  migrations::run(db);
  for (const Case& test : cases) {
    SCOPED_TRACE(test.change);
    // The cases share one migrated database, so each change is undone before the next. ROLLBACK TO
    // undoes the work but keeps the savepoint open, which is why RELEASE follows it below.
    db.script("SAVEPOINT before");
    db.script(test.change);
    try {
      migrations::run(db);
      // ADD_FAILURE lets the function go on, where FAIL would return from it and skip the rollback
      // and the remaining cases.
      ADD_FAILURE();
    } catch (const StoreError& error) {
      EXPECT_EQ(error.kind(), test.kind);
      EXPECT_THAT(error.what(), HasSubstr(test.text));
    }
    db.script("ROLLBACK TO before; RELEASE before");
  }
}

// --- What the schema promises --------------------------------------------------------------------

struct SchemaTest : MigrationsTest {
  const Uuid workspace = Uuid::generate();
  const Uuid project = Uuid::generate();
  const Uuid session = Uuid::generate();

  SchemaTest() {
    migrations::run(db);
    // Has to follow run, which needs foreign keys off. SQLite checks references and cascades
    // deletes only with this on, and the test that deletes the workspace relies on it.
    db.script("PRAGMA foreign_keys = ON");
    db.run("INSERT INTO workspaces (id, name, created_at) VALUES (?1, 'default', 0)", workspace);
    db.run("INSERT INTO projects (id, workspace_id, name, created_at) VALUES (?1, ?2, 'api', 0)",
           project, workspace);
    insert_session(session, "codex");
  }

  void insert_session(const Uuid& id, std::string_view agent) {
    db.run(
        "INSERT INTO sessions (id, workspace_id, project_id, agent_kind, started_at)"
        " VALUES (?1, ?2, ?3, ?4, 0)",
        id, workspace, project, agent);
  }
};

TEST_F(SchemaTest, EveryAgentCanHaveSessions) {
  // Ties the names in the program to those that the sessions table accepts: an agent added to
  // AgentKind without a step for the schema fails here. The unknown name after the loop proves
  // that the table checks at all; without a constraint the loop alone would pass.
  for (const record::Name& agent : names_of(AgentKind{}).all())
    EXPECT_NO_THROW(insert_session(Uuid::generate(), agent.name)) << agent.name;
  EXPECT_THROW(insert_session(Uuid::generate(), "unheard-of"), db::Error);
}

TEST_F(SchemaTest, NoRowNamesAnotherWorkspaceThanItsProject) {
  const Uuid other = Uuid::generate();
  db.run("INSERT INTO workspaces (id, name, created_at) VALUES (?1, 'other', 0)", other);
  // Every statement gets the same three values: the session, the other workspace and the project
  // of the first workspace. Both workspace and project exist, so plain foreign keys would be
  // content; only the pair is wrong. The exact text is compared so that a refusal for some other
  // reason doesn't count. Where a table has no session, ?1 merely serves as the new row's id.
  const auto expect_refused = [&](const char* insert, const char* reason) {
    try {
      db.run(insert, session, other, project);
      ADD_FAILURE() << reason;
    } catch (const db::Error& error) {
      EXPECT_STREQ(error.what(), reason);
    }
  };
  expect_refused(
      "INSERT INTO handoffs (id, workspace_id, project_id, from_agent, summary, created_at)"
      " VALUES (?1, ?2, ?3, 'codex', '', 0)",
      "handoffs.workspace_id does not match the project's workspace");
  expect_refused(
      "INSERT INTO session_consolidation_jobs (session_id, workspace_id, project_id, generation, state,"
      " requested_at, next_attempt_at) VALUES (?1, ?2, ?3, 1, 'pending', 0, 0)",
      "session_consolidation_jobs scope does not match the session scope");
  expect_refused(
      "INSERT INTO entities (id, workspace_id, project_id, name, created_at)"
      " VALUES (?1, ?2, ?3, 'sqlite', 0)",
      "entities workspace/project mismatch");
}

TEST_F(SchemaTest, SearchTablesFollowTheirSources) {
  // Adds up the matches in both indexes. With one page and one observation in the database, 2
  // means that each was found, and 1 that only one was.
  const auto found = [&](const char* words) {
    return db.value<int>(
        "SELECT (SELECT COUNT(*) FROM pages_fts WHERE pages_fts MATCH ?1)"
        " + (SELECT COUNT(*) FROM observations_fts WHERE observations_fts MATCH ?1)",
        words);
  };
  // Compares each index with the rows that it was made from.
  const auto expect_in_step = [&] {
    // A rank of 1 makes FTS5 compare the index with its content table too, not just check the
    // index's own structure. A difference is reported as an error, which arrives here as an
    // exception.
    EXPECT_NO_THROW(db.script(
        "INSERT INTO pages_fts(pages_fts, rank) VALUES ('integrity-check', 1);"
        "INSERT INTO observations_fts(observations_fts, rank) VALUES ('integrity-check', 1);"));
  };
  db.run(
      "INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body, body_sha256,"
      " created_at, updated_at)"
      " VALUES (?1, ?2, ?3, 'a.md', 'Descrição', 'semantic', 'see foo-bar', x'00', 0, 0)",
      Uuid::generate(), workspace, project);
  db.run(
      "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
      " created_at)"
      " VALUES (?1, ?2, ?3, ?4, 'user-prompt', 'foo-bar', 'hello', 0)",
      Uuid::generate(), session, workspace, project);
  expect_in_step();
  // The quotes make a phrase; a bare hyphen would be a syntax error in an FTS5 query. The page has
  // the word in its body and the observation in its title, so both columns are covered. The next
  // two lines show that the hyphen separates words and that accents don't matter.
  EXPECT_EQ(found("\"foo-bar\""), 2);
  EXPECT_EQ(found("bar"), 2);
  EXPECT_EQ(found("descricao"), 1);

  // The old words must leave the index as well as the new ones enter it, hence the searches for
  // both. Only the source tables are written, so keeping the indexes in step is left to the
  // schema.
  db.script("UPDATE pages SET body = 'new'; UPDATE observations SET title = 'new'");
  expect_in_step();
  EXPECT_EQ(found("bar"), 0);
  EXPECT_EQ(found("new"), 2);

  // Pages and observations are not deleted directly but go with their workspace through the
  // foreign keys, and the indexes have to follow that as well.
  db.run("DELETE FROM workspaces");
  expect_in_step();
  EXPECT_EQ(found("new"), 0);
}

TEST_F(SchemaTest, DeletingAPageOrASessionReadsNoWholeTable) {
  int references = 0;
  // Writes one query for each column that refers to pages or sessions, of the form SQLite needs to
  // find the child rows when a parent is deleted. Without an index on that column, every such
  // delete would read the whole child table. \"from\" and \"table\" are quoted because they are
  // SQL keywords.
  for (const db::Row& row : db.query(
           "SELECT format('EXPLAIN QUERY PLAN SELECT 1 FROM %s WHERE %s = ?1',"
           "   child.name, key.\"from\")"
           " FROM sqlite_master child, pragma_foreign_key_list(child.name) key"
           " WHERE child.type = 'table' AND key.\"table\" IN ('pages', 'sessions')")) {
    const auto explain = row.get<std::string>(0);
    // Column 3 of a query plan holds the description of the step: SCAN goes through all rows,
    // SEARCH uses an index or key. The parameter can stay unbound, since the query is only
    // explained.
    for (const db::Row& step : db.query(explain))
      EXPECT_THAT(step.get<std::string>(3), Not(HasSubstr("SCAN"))) << explain;
    ++references;
  }
  // If the query above found no references, the loop would check nothing and pass; this makes that
  // a failure.
  EXPECT_GT(references, 20);
}

}  // namespace
}  // namespace orvane
