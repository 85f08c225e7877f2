/*
 * Runs give, take and the lists on a test database with two users and one restricted project, set
 * up afresh for each test. Results are compared as whole JSON texts, so the tests also hold the
 * field names and their order in place. Access itself is checked through access::denial, where an
 * empty result means that the person may enter.
 */
#include "store/people/grants.h"

#include <gmock/gmock.h>

#include "core/project_names.h"
#include "store/people/visitors.h"
#include "store/test_database.h"

namespace orvane {
namespace {

struct GrantsTest : DatabaseTest {
  const Uuid anna = add_user("anna"), ben = add_user("ben");
  const Scope api = add_project("team", {.name = "api"}, AccessMode::restricted);

  std::vector<std::string> audit() {
    return db.all<std::string>("SELECT op || ' ' || detail FROM audit_log ORDER BY id");
  }
  static std::string shown(const grants::Grants& grants) { return json::write(record::to_json(grants)); }
};

TEST_F(GrantsTest, EachChangeIsNotedOnce) {
  const grants::Target project{ben, api.workspace, api.project}, workspace{ben, api.workspace};
  EXPECT_EQ(grants::give(db, project, Access::read, anna, 1), std::nullopt);
  // The level is the same as before, so this call leaves no audit entry. With the last take, which
  // finds nothing, that makes four entries for six calls.
  EXPECT_EQ(grants::give(db, project, Access::read, anna, 2), Access::read);
  EXPECT_EQ(grants::give(db, project, Access::write, anna, 3), Access::read);
  EXPECT_EQ(grants::give(db, workspace, Access::read, {}, 4), std::nullopt);
  EXPECT_EQ(grants::take(db, project, anna, 5), Access::write);
  // Ben can still read through the workspace, but that is not a grant on the project.
  EXPECT_EQ(grants::take(db, project, anna, 6), std::nullopt);
  const std::string id = ben.text();
  EXPECT_EQ(audit(), (std::vector<std::string>{
                         R"(grant_access {"user_id":")" + id + R"(","level":"read","previous":null})",
                         R"(grant_access {"user_id":")" + id + R"(","level":"write","previous":"read"})",
                         R"(grant_workspace_access {"user_id":")" + id + R"(","level":"read","previous":null})",
                         R"(revoke_access {"user_id":")" + id + R"(","level":"write"})"}));
  EXPECT_EQ(shown(grants::all(db)),
            R"({"grants":[],"workspace_grants":[{"username":"ben","workspace":"team","level":"read"}]})");
}

TEST_F(GrantsTest, AProjectShowsWhatReachesIt) {
  const Scope profile = add_project("team", {.name = "_profile.x"});
  grants::give(db, {anna, api.workspace}, Access::write, {}, 1);
  grants::give(db, {ben, api.workspace, api.project}, Access::read, {}, 1);
  EXPECT_EQ(shown(grants::on_project(db, api)),
            R"({"grants":[{"username":"ben","workspace":"team","project":"api","level":"read"}],)"
            R"("workspace_grants":[{"username":"anna","workspace":"team","level":"write"}]})");
  // Anna's grant on the workspace reaches the project api and not the private profile beside it.
  EXPECT_EQ(shown(grants::on_project(db, profile)), R"({"grants":[],"workspace_grants":[]})");
  EXPECT_EQ(grants::of_user(db, ben).projects.size() + grants::of_user(db, ben).workspaces.size(), 1u);
}

TEST_F(GrantsTest, WhoMadeAProjectHoldsItUntilThatIsTaken) {
  const Scope web = add_project("team", {.name = "web", .creator = ben}, AccessMode::restricted);
  const Scope own = add_project("default", {.name = project_names::private_profile_of(ben)},
                                AccessMode::restricted);
  const auto may_read = [&](const Scope& scope) {
    return !access::denial(db, {.user = ben}, scope.project, Access::read);
  };
  EXPECT_EQ(shown(grants::on_project(db, web)),
            R"({"grants":[{"username":"ben","workspace":"team","project":"web","level":"write"}],)"
            R"("workspace_grants":[]})");
  // Ben has no row in project_grants yet. The write reported here comes from his having made the
  // project.
  EXPECT_EQ(grants::give(db, {ben, web.workspace, web.project}, Access::read, {}, 1),
            Access::write);
  // The list takes the higher of maker and grant, so read shows that he no longer counts as the
  // maker.
  EXPECT_EQ(grants::of_user(db, ben).projects.front().level, Access::read);
  EXPECT_EQ(grants::take(db, {ben, web.workspace, web.project}, {}, 2), Access::read);
  EXPECT_FALSE(may_read(web));
  // A private profile is not held by way of grants: take finds nothing to remove, and its user can
  // still read it.
  EXPECT_EQ(grants::take(db, {ben, own.workspace, own.project}, {}, 3), std::nullopt);
  EXPECT_TRUE(may_read(own));
}

// Zed has no row in users, so the list falls back on the visitor's identity, "user:zed".
TEST_F(GrantsTest, WhomOnlyAProxyKnowsIsNamedAndCanBeShutOut) {
  visitors::note(db, "user:zed");
  const Uuid zed = visitors::find(db, "zed").value();
  // The bare name and the full identity lead to the same id.
  EXPECT_EQ(visitors::find(db, "user:zed"), zed);
  const Scope web = add_project("team", {.name = "web", .creator = zed}, AccessMode::restricted);
  EXPECT_EQ(shown(grants::on_project(db, web)),
            R"({"grants":[{"username":"user:zed","workspace":"team","project":"web","level":"write"}],)"
            R"("workspace_grants":[]})");
  // No grant was ever given, so this removes the mark of the maker, and with it the access.
  EXPECT_EQ(grants::take(db, {zed, web.workspace, web.project}, {}, 1), Access::write);
  EXPECT_TRUE(access::denial(db, {.visitor = zed}, web.project, Access::read));
}

}  // namespace
}  // namespace orvane
