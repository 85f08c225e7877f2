#include "store/projects/lookup.h"

#include "base/test_directory.h"
#include "store/store.h"
#include "store/test_database.h"

namespace orvane {
namespace {

using projects::Checkout;
using projects::Recognition;

RepositoryIdentity remote(std::string text) {
  return {std::move(text), IdentitySource::git_remote};
}

struct ProjectLookupTest : DatabaseTest {
  const Uuid acme = workspaces::get_or_create(db, "acme");

  std::string found(std::string_view name) {
    try {
      const auto project = projects::find(db, acme, name);
      return project ? project->name : "none";
    } catch (const projects::AmbiguousName& error) {
      return error.holders();
    }
  }
  projects::Recognized recognize(const Checkout& checkout,
                                 const Viewer& viewer = {.is_unrestricted = true}) {
    return projects::recognize(db, acme, checkout, viewer, AccessMode::open);
  }
  std::string name_of(const Uuid& project) { return projects::get(db, project)->name; }
};

TEST_F(ProjectLookupTest, AProjectAnswersToTheNamesOfItsRepository) {
  add_project("acme", {.name = "web", .identity = remote("host/acme/site")});
  for (const char* name : {"web", "acme-site", "site"}) EXPECT_EQ(found(name), "web") << name;
  for (const char* name : {"", "Web", "acme"}) EXPECT_EQ(found(name), "none") << name;
  add_project("acme", {.name = "trap", .identity = remote("host/acme/_global")});
  EXPECT_EQ(found("_global"), "none");
}

TEST_F(ProjectLookupTest, AnEmptyNamesakeStandsInNobodysWay) {
  const Scope folder = add_project("acme", {.name = "acme-api"});
  const Scope api = add_project("acme", {.name = "api", .identity = remote("host/acme/api")});
  EXPECT_EQ(found("acme-api"), "api");
  add_session(folder);
  EXPECT_EQ(
      found("acme-api"),
      ": it is the name of project 'acme-api' and the canonical key of project 'api' (owns "
      "repository host/acme/api); for the project of repository host/acme/api, pass project 'api'");
  db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", api.project);
  EXPECT_EQ(found("acme-api"),
            ": it is the name of project 'acme-api' and the canonical key of a restricted project");
}

TEST_F(ProjectLookupTest, AnAmbiguousNameIsExplained) {
  const Scope tool = add_project("acme", {.name = "tool"});
  add_project("acme", {.name = "a", .identity = remote("host/a/tool")});
  add_project("acme", {.name = "b", .identity = remote("host/b/tool")});
  EXPECT_EQ(
      found("tool"),
      ": it is the name of project 'tool' (empty), the legacy key of project 'a' (owns repository "
      "host/a/tool) and the legacy key of project 'b' (owns repository host/b/tool); the empty "
      "project 'tool' can be renamed out of the way with `orvane rename-project --project-id " +
          tool.project.text() + " --to tool-empty`");
  EXPECT_EQ(projects::get_or_create(db, acme, {.name = "tool"}, AccessMode::open), tool.project);
}

TEST_F(ProjectLookupTest, EveryCheckoutOfARepositoryLeadsToOneProject) {
  const Checkout api{.identity = remote("host/acme/api"), .name = "api", .repo_path = "/srv/api"};
  const auto first = recognize(api);
  EXPECT_EQ(first.how, Recognition::created);
  EXPECT_EQ(name_of(first.project), "acme-api");
  Checkout again = api;
  again.name = "my-api";
  EXPECT_EQ(recognize(again).project, first.project);
  EXPECT_EQ(recognize(again).how, Recognition::matched);

  // Another host, the same path: the canonical name is taken.
  const auto fork = recognize({.identity = remote("other/acme/api"), .name = "api"});
  EXPECT_EQ(fork.how, Recognition::created);
  EXPECT_EQ(name_of(fork.project), "api");
  const auto third = recognize({.identity = remote("third/acme/api"), .name = "api"});
  EXPECT_EQ(third.how, Recognition::created_renamed);
  EXPECT_EQ(name_of(third.project), "acme-api-2");
}

TEST_F(ProjectLookupTest, AProjectWithoutRepositoryIsAdoptedByWhoeverMayWriteIt) {
  const Uuid anna = add_user("anna");
  const Scope api = add_project("acme", {.name = "api", .creator = anna}, AccessMode::restricted);
  Checkout checkout{.identity = remote("host/acme/api"), .name = "api", .name_is_chosen = true};
  EXPECT_EQ(recognize(checkout, {.user = add_user("ben")}).how, Recognition::adoption_refused);
  EXPECT_FALSE(projects::get(db, api.project)->identity);
  EXPECT_EQ(recognize(checkout, {.user = anna}).how, Recognition::adopted);
  EXPECT_EQ(projects::get(db, api.project)->identity, checkout.identity);
  EXPECT_EQ(name_of(api.project), "api");

  checkout.name_is_chosen = false;
  EXPECT_EQ(recognize(checkout, {.user = anna}).how, Recognition::promoted);
  EXPECT_EQ(name_of(api.project), "acme-api");
}

TEST_F(ProjectLookupTest, ACloneGetsNothingOfItsNamesakes) {
  const TestDirectory machine;
  const auto directory = [&](const std::string& name) {
    std::filesystem::create_directories(machine.path() / name / ".git");
    return (machine.path() / name).string();
  };
  const std::string own = directory("work/shop"), clone = directory("downloads/shop");
  const Scope shop = add_project("acme", {.name = "shop", .repo_path = own});
  add_session(shop);
  const Checkout evil{.identity = remote("host/evil/shop"), .name = "shop", .repo_path = clone};
  EXPECT_FALSE(projects::find(db, acme, evil, {.is_unrestricted = true}));
  EXPECT_EQ(recognize(evil).how, Recognition::created_renamed);
  EXPECT_EQ(found("shop"), "shop") << "and not the repository that is called so for short";

  const Checkout nested{.identity = remote("host/other/shop"),
                        .name = "shop",
                        .repo_path = directory("work/shop/vendor/shop")};
  EXPECT_FALSE(projects::find(db, acme, nested, {.is_unrestricted = true}));

  // Its own remote comes later, when somebody works below the root.
  const Checkout mine{
      .identity = remote("host/me/shop"), .name = "src", .repo_path = directory("work/shop") + "/src"};
  EXPECT_EQ(projects::find(db, acme, mine, {.is_unrestricted = true})->scope, shop);
  EXPECT_EQ(recognize(mine).project, shop.project);

  // Where it was is nothing any more: it has moved.
  const Scope api = add_project("acme", {.name = "api", .repo_path = own + "/gone"});
  EXPECT_EQ(recognize({.identity = remote("host/me/api"), .name = "api", .repo_path = clone}).project,
            api.project);
}

TEST_F(ProjectLookupTest, WorkInAFolderOfARepositoryIsItsOwnWhenTheRemoteComes) {
  const TestDirectory machine;
  const std::string root = (machine.path() / "shop").string();
  std::filesystem::create_directories(machine.path() / "shop/.git");
  std::filesystem::create_directories(machine.path() / "shop/vendor/lib/.git");
  const Scope source = add_project("acme", {.name = "src-2", .repo_path = root + "/src"});
  const Scope docs = add_project("acme", {.name = "docs", .repo_path = root + "/docs"});
  const Scope library = add_project("acme", {.name = "lib", .repo_path = root + "/vendor/lib"});
  for (const Scope& each : {source, docs, library}) add_session(each);
  const auto found_from = [&](const std::string& folder) {
    const Checkout checkout{.identity = remote("host/acme/shop"), .name = "x", .repo_path = root + folder};
    return projects::find(db, acme, checkout, {.is_unrestricted = true})->scope;
  };
  EXPECT_EQ(found_from("/src/deep"), source);
  EXPECT_EQ(found_from(""), docs) << "the latest, but not that of another repository";
}

TEST_F(ProjectLookupTest, AShortNameGivesNobodyTheWorkOfOthers) {
  const Viewer anna{.user = add_user("anna")}, ben{.user = add_user("ben")};
  const Scope web = add_project("acme", {.name = "web", .creator = anna.user});
  add_session(web);
  EXPECT_EQ(recognize({.identity = remote("host/bens-club/web"), .name = "web"}, ben).how,
            Recognition::created_renamed);
  EXPECT_EQ(recognize({.identity = remote("host/acme/web"), .name = "web"}, anna).project, web.project);
}

TEST_F(ProjectLookupTest, APageMayComeBeforeTheFirstSession) {
  const Scope api = add_project("acme", {.name = "acme-api"});
  const Checkout checkout{.identity = remote("host/acme/api"), .name = "api", .repo_path = "/srv/api"};
  EXPECT_EQ(recognize(checkout).project, api.project);
  EXPECT_EQ(projects::get(db, api.project)->repo_path, "/srv/api");
}

TEST(ProjectBackfillTest, OpeningTheStoreCompletesTheNamesOfRepositories) {
  const TestDirectory directory;
  const auto names = [&](Store& store) {
    return store.read([](db::Connection& db) {
      return db.all<std::string>(
          "SELECT canonical_name || ' ' || legacy_name FROM projects ORDER BY name");
    });
  };
  {
    Store store(directory.path());
    store.write("add", [](db::Connection& db) {
      const Uuid workspace = workspaces::get_or_create(db, "acme");
      for (const char* name : {"a", "b"}) {
        projects::create(db, workspace,
                         {.name = name, .identity = remote(fmt::format("host/acme/{}", name))},
                         AccessMode::open);
      }
      db.run("UPDATE projects SET legacy_name = ''");
    });
    EXPECT_EQ(names(store), (std::vector<std::string>{"acme-a ", "acme-b "}));
  }
  Store store(directory.path());
  EXPECT_EQ(names(store), (std::vector<std::string>{"acme-a a", "acme-b b"}));
}

}  // namespace
}  // namespace orvane
