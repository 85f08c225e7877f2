/*
 * Checks the project list against a test database: who sees which projects, in what order, and
 * with which counts. The fixture writes pages straight into the table, which lets a test set the
 * update and expiry times itself. The lists are asked for at instant 10, so the small numbers used
 * as times are to be read against that.
 */
#include "store/projects/listing.h"

#include "base/json.h"
#include "store/test_database.h"

namespace orvane {
namespace {

struct ProjectListingTest : DatabaseTest {
  // The columns that the INSERT leaves out, is_latest and owner among them, get the defaults of
  // the table, and the counts below rely on that.
  void add_page(const Scope& scope, std::string_view path, Micros updated,
                std::optional<Micros> expires = {}) {
    db.run(
        "INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body, body_sha256,"
        " created_at, updated_at, expires_at) VALUES (?1, ?2, ?3, ?4, '', 'semantic', '', x'00', 0,"
        " ?5, ?6)",
        Uuid::generate(), scope.workspace, scope.project, path, updated, expires);
  }
  // The reader sees all sessions, so differences between viewers come from access to the projects
  // alone.
  std::vector<std::string> names(const Viewer& viewer, std::optional<std::string> workspace = {}) {
    std::vector<std::string> names;
    for (const auto& each : projects::list(db, {viewer, {.sees_all = true}}, 10, workspace))
      names.push_back(each.project_name);
    return names;
  }
};

TEST_F(ProjectListingTest, ShowsWhatTheViewerMayReadTheLatestFirst) {
  using Names = std::vector<std::string>;
  // Without pages or sessions it has no activity, and has to come after "old", whose session at
  // instant 0 does count as activity.
  add_project("acme", {.name = "idle"});
  const Scope old = add_project("acme", {.name = "old"});
  const Scope pay = add_project("other", {.name = "pay"}, AccessMode::restricted);
  add_session(old);  // at 0
  add_page(pay, "a.md", 5);
  const Viewer everybody{.is_unrestricted = true};
  EXPECT_EQ(names(everybody), (Names{"pay", "old", "idle"}));
  // Ben has been given nothing in the restricted project, so "pay" is missing for him although it
  // is the latest.
  EXPECT_EQ(names({.user = add_user("ben")}), (Names{"old", "idle"}));
  EXPECT_EQ(names(everybody, "other"), Names{"pay"});
}

TEST_F(ProjectListingTest, CountsWhatIsThereNow) {
  const Scope api = add_project("acme", {.name = "api"});
  add_session(api);
  add_page(api, "a.md", 5);
  // It expires at 10, the very instant of the query, so it is neither counted nor allowed to push
  // last_updated from 5 to 7.
  add_page(api, "gone.md", 7, 10);
  const auto [workspace, project] = api;
  // The text is compared whole, so the order of the fields in Summary::table matters too.
  EXPECT_EQ(json::write(record::to_json(projects::list(db, {Viewer(), {.sees_all = true}}, 10))),
            R"([{"workspace_id":")" + workspace.text() +
                R"(","workspace_name":"acme","project_id":")" + project.text() +
                R"(","project_name":"api","page_count":1,"session_count":1,"observation_count":0,)"
                R"("open_session_count":1,"last_updated":"1970-01-01T00:00:00.000005Z",)"
                R"("last_activity":"1970-01-01T00:00:00.000005Z"}])");
  // Not for people whose agents had no part in it.
  db.run("UPDATE sessions SET actor_user = 'user:anna'");
  // The path alone doesn't hide the page in this test; the owner set in the next statement is what
  // the counts depend on.
  add_page(api, "sessions/hers.md", 5);
  db.run("UPDATE pages SET owner = 'user:anna' WHERE path = 'sessions/hers.md'");
  const auto seen_by = [&](const char* owner) {
    const auto seen = projects::list(db, Reader{.sessions = {.owner = owner}}, 10).at(0);
    return std::pair(seen.page_count, seen.session_count);
  };
  // Anna gets "a.md" and her own page, and her session. For Ben there remains "a.md", which has no
  // owner.
  EXPECT_EQ(seen_by("user:anna"), std::pair(2ul, 1ul));
  EXPECT_EQ(seen_by("user:ben"), std::pair(1ul, 0ul));
}

}  // namespace
}  // namespace orvane
