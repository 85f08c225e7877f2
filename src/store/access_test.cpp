#include "store/access.h"

#include <algorithm>

#include "core/project_names.h"
#include "store/projects/settings.h"
#include "store/test_database.h"

namespace orvane {
namespace {

TEST(ViewerTest, NobodySeesMoreByHidingWhoTheyAre) {
  const Uuid user = Uuid::generate();
  const struct {
    Caller caller;
    bool operators_are_distinguished;
    bool is_unrestricted;
  } cases[] = {
      {{.level = AuthLevel::root}, true, true},
      {{.level = AuthLevel::root, .user_id = user}, true, true},
      {{.level = AuthLevel::user, .user_id = user}, true, false},
      {{.level = AuthLevel::user}, false, false},
      {{.level = AuthLevel::anonymous}, false, true},
      {{.level = AuthLevel::anonymous}, true, false},
  };
  for (const auto& [caller, are_distinguished, is_unrestricted] : cases) {
    const Viewer viewer = viewer_of(caller, are_distinguished);
    EXPECT_EQ(viewer.is_unrestricted, is_unrestricted);
    EXPECT_EQ(viewer.user, is_unrestricted ? std::nullopt : caller.user_id);
  }
}

struct AccessTest : DatabaseTest {
  const Uuid anna = add_user("anna"), ben = add_user("ben");
  const Viewer root{.is_unrestricted = true}, unknown{};

  void grant(const Scope& scope, const Uuid& user, std::string_view level) {
    db.run(
        "INSERT INTO project_grants (workspace_id, project_id, user_id, level, granted_at)"
        " VALUES (?1, ?2, ?3, ?4, 0)",
        scope.workspace, scope.project, user, level);
  }
  void grant_workspace(const Uuid& workspace, const Uuid& user, std::string_view level) {
    db.run(
        "INSERT INTO workspace_grants (workspace_id, user_id, level, granted_at)"
        " VALUES (?1, ?2, ?3, 0)",
        workspace, user, level);
  }
  // "rw", "r" or "-"; and the condition for statements must agree.
  std::string allowed(const Viewer& viewer, const Uuid& project) {
    const bool reads = !access::denial(db, viewer, project, Access::read);
    const bool writes = !access::denial(db, viewer, project, Access::write);
    const auto listed =
        db.all<Uuid>("SELECT id FROM projects x WHERE " + access::readable("x.id", 1),
                     viewer.is_unrestricted, viewer.user);
    EXPECT_EQ(std::ranges::count(listed, project), reads ? 1 : 0);
    return writes ? reads ? "rw" : "w" : reads ? "r" : "-";
  }
};

TEST_F(AccessTest, EachKindOfProjectAdmitsWhomItShould) {
  constexpr AccessMode restricted = AccessMode::restricted;
  const std::string profile = project_names::private_profile_of(anna);
  const Scope open = add_project("team", {.name = "open"});
  const Scope closed = add_project("team", {.name = "closed", .creator = anna}, restricted);
  const Scope read = add_project("team", {.name = "read"}, restricted);
  const Scope written = add_project("team", {.name = "written"}, restricted);
  const Scope team_profile = add_project("team", {.name = "_profile", .creator = anna});
  const Scope private_profile = add_project("default", {.name = profile});
  const Scope global = add_project("default", {.name = "_global", .creator = anna});
  const Scope namesake = add_project("team", {.name = "_global"});
  for (const Scope& scope : {global, namesake})
    project_settings::set_access_mode(db, scope.project, restricted, {});
  const Scope granted = add_project("other", {.name = "api"}, restricted);
  const Scope granted_profile = add_project("other", {.name = "_profile.x"}, restricted);
  grant(read, ben, "read");
  grant(written, ben, "write");
  grant(read, anna, "read");
  grant_workspace(granted.workspace, ben, "read");
  grant_workspace(granted.workspace, anna, "write");
  grant_workspace(private_profile.workspace, ben, "write");

  const struct {
    const char* what;
    Scope scope;
    const char* anna;
    const char* ben;
    const char* unknown;
  } cases[] = {
      {"open", open, "rw", "rw", "rw"},
      {"restricted, by anna", closed, "rw", "-", "-"},
      {"with a read grant", read, "r", "r", "-"},
      {"with a write grant", written, "-", "rw", "-"},
      {"profile of a workspace", team_profile, "r", "r", "r"},
      {"anna's profile", private_profile, "rw", "-", "-"},
      {"global", global, "r", "r", "r"},
      {"only called like it", namesake, "-", "-", "-"},
      {"in a granted workspace", granted, "rw", "r", "-"},
      {"profile in a granted workspace", granted_profile, "-", "-", "-"},
  };
  for (const auto& [what, scope, for_anna, for_ben, for_unknown] : cases) {
    EXPECT_EQ(allowed({.user = anna}, scope.project), for_anna) << what;
    EXPECT_EQ(allowed({.user = ben}, scope.project), for_ben) << what;
    EXPECT_EQ(allowed(unknown, scope.project), for_unknown) << what;
    EXPECT_EQ(allowed(root, scope.project), "rw") << what;
  }

  grant(global, ben, "write");
  EXPECT_EQ(allowed({.user = ben}, global.project), "rw");
  project_settings::set_access_mode(db, private_profile.project, AccessMode::open, {});
  EXPECT_EQ(allowed({.user = ben}, private_profile.project), "rw") << "opened on purpose";
  EXPECT_EQ(allowed(unknown, private_profile.project), "-");
}

TEST_F(AccessTest, ARefusalTellsWhatIsMissing) {
  const Scope pay = add_project("team", {.name = "pay"}, AccessMode::restricted);
  const auto refused = [&](Access needed) {
    return access::denial(db, {.user = ben}, pay.project, needed).value();
  };
  EXPECT_EQ(
      refused(Access::read).advice(),
      "not authorized for pay. This is an access problem, not an empty memory — ask the server "
      "operator to grant you read access on it.");
  grant(pay, ben, "read");
  EXPECT_EQ(refused(Access::write).advice(),
            "not authorized for pay: you have read access and this needs write. Ask the server "
            "operator to raise your access.");
  EXPECT_EQ(
      refused(Access::write).reason,
      "project access is restricted; root, the project creator, or a matching grant is required");
  db.run("DELETE FROM users WHERE id = ?1", ben);
  EXPECT_EQ(refused(Access::read).reason, "authenticated user no longer exists");
}

TEST_F(AccessTest, RestrictingAProjectNamesTheAuthorsThatItLocksOut) {
  const Scope pay = add_project("team", {.name = "pay", .creator = anna});
  const Uuid carl = add_user("carl"), dora = add_user("dora");
  for (const Uuid& author : {anna, ben, carl, dora}) {
    db.run(
        "INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body, body_sha256,"
        " created_at, updated_at, author_id)"
        " VALUES (?1, ?2, ?3, hex(?1), '', 'semantic', '', x'00', 0, 0, ?4)",
        Uuid::generate(), pay.workspace, pay.project, author);
  }
  grant(pay, carl, "read");
  EXPECT_EQ(access::authors_without_access(db, pay.project),
            (std::vector<std::string>{"ben", "dora"}));
  grant_workspace(pay.workspace, dora, "read");
  EXPECT_EQ(access::authors_without_access(db, pay.project), std::vector<std::string>{"ben"});
}

}  // namespace
}  // namespace orvane
