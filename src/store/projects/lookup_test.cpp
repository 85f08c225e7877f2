/*
 * Checks how a name leads to a project, on projects made in the workspace 'acme': which name wins,
 * when it is ambiguous, what a rename leaves behind and who learns of a closed namesake. Most
 * tests pass names through one helper that turns a hit, a miss and an ambiguity into a string, so
 * that a single comparison covers all three. The last test needs a Store on disk instead, because
 * it opens the same directory twice.
 */
#include "store/projects/lookup.h"

#include "base/test_directory.h"
#include "store/store.h"
#include "store/test_database.h"

namespace orvane {
namespace {

// The text is host, owner and repository. Both derived names follow from it: host/acme/site gives
// acme-site and site.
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
      // Only the part that tells the holders apart, so the expectations below begin with a colon.
      return error.holders();
    }
  }
};

TEST_F(ProjectLookupTest, AProjectAnswersToTheNamesOfItsRepository) {
  add_project("acme", {.name = "web", .identity = remote("host/acme/site")});
  for (const char* name : {"web", "acme-site", "site"}) EXPECT_EQ(found(name), "web") << name;
  // Letter case counts here, and the owner alone leads nowhere.
  for (const char* name : {"", "Web", "acme"}) EXPECT_EQ(found(name), "none") << name;
  // The short name of this repository would be _global, which is reserved: an ordinary project
  // must not be reached by it.
  add_project("acme", {.name = "trap", .identity = remote("host/acme/_global")});
  EXPECT_EQ(found("_global"), "none");
}

TEST_F(ProjectLookupTest, AnEmptyNamesakeStandsInNobodysWay) {
  const Scope folder = add_project("acme", {.name = "acme-api"});
  const Scope api = add_project("acme", {.name = "api", .identity = remote("host/acme/api")});
  EXPECT_EQ(found("acme-api"), "api");
  // Until now the folder project was empty and gave way to the repository's project, even under
  // its own name. With a session it counts, so the same lookup becomes ambiguous.
  add_session(folder);
  EXPECT_EQ(
      found("acme-api"),
      ": it is the name of project 'acme-api' and the canonical key of project 'api' (owns "
      "repository host/acme/api); for the project of repository host/acme/api, pass project 'api'");
  // The error must not give away a restricted project: its name, its repository and the advice to
  // pass it are gone from the text.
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
  // An exact name is enough here: what find calls ambiguous still leads to the existing project,
  // and no second one is made.
  EXPECT_EQ(projects::get_or_create(db, acme, {.name = "tool"}, AccessMode::open), tool.project);
}

TEST_F(ProjectLookupTest, ANameGoesOnLeadingToWhatWasCalledSo) {
  const Scope pays = add_project("acme", {.name = "pays"});
  add_project("acme", {.name = "dan-pays", .identity = remote("host/dan/pays")});
  projects::rename(db, pays, "pays-now", {});
  EXPECT_EQ(found("pays"), "pays-now") << "and not another repository that is called so for short";
  // No project is called pays any more, but the name still leads to pays-now, so it is not free.
  for (const auto& [wanted, free] : {std::pair("pays", "pays-2"), {"dan-pays", "dan-pays-2"}, {"wage", "wage"}})
    EXPECT_EQ(projects::free_name(db, "acme", wanted), free);
}

TEST_F(ProjectLookupTest, AClosedNamesakeIsKnownByAnyOfItsNames) {
  const Viewer anna{.user = add_user("anna")}, dan{.user = add_user("dan")};
  const Scope pay = add_project("acme", {.name = "Löhne", .identity = remote("host/acme/pay"), .creator = anna.user},
                                AccessMode::restricted);
  // Each call also checks that dan, who may not write the project, learns nothing of it.
  const auto is_known = [&](std::string_view name, const std::optional<RepositoryIdentity>& repository = {}) {
    EXPECT_FALSE(projects::closed_namesake(db, "acme", name, repository, dan)) << "it is closed to dan";
    return projects::closed_namesake(db, "acme", name, repository, anna).has_value();
  };
  for (const char* name : {"lohne", "Acme-Pay", "PAY"}) EXPECT_TRUE(is_known(name)) << name;
  // The name x fits nothing, so the match comes from the repository: owner and short name agree,
  // and the host does not count.
  EXPECT_TRUE(is_known("x", remote("mirror/acme/pay")));
  EXPECT_FALSE(is_known("pay", remote("host/umbrella/pay"))) << "two owners, two repositories";
  projects::rename(db, pay, "wages", {});
  EXPECT_TRUE(is_known("löhne"));
  EXPECT_TRUE(is_known("x", remote("host/umbrella/löhne"))) << "whose name it was before may have got a remote";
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
    // This store has to be closed before the next one opens the directory, hence the block: the
    // names are completed on opening.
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
