/*
 * Runs the scope functions against a test database with three projects: default/scratch, acme/api
 * and the restricted acme/pay. The tests compare the ids found and the full text of refusals, so a
 * change of wording in scope.cpp shows up here. Further cases cover creation, renaming to the
 * canonical name, private profiles and the stricter lookup of exact_scope.h.
 */
#include "store/projects/scope.h"

#include <gmock/gmock.h>

#include "core/project_names.h"
#include "store/projects/exact_scope.h"
#include "store/projects/lookup.h"
#include "store/test_database.h"

namespace orvane {
namespace {

// Members are initialised in the order of their declaration: anna must exist before pay names her
// as creator, and api before active refers to it.
struct ScopeTest : DatabaseTest {
  const Uuid anna = add_user("anna"), ben = add_user("ben");
  const Viewer everybody{.is_unrestricted = true};
  const Scope scratch = add_project("default", {.name = "scratch"});
  const Scope api = add_project("acme", {.name = "api"});
  // Ben is neither the creator nor given a grant, which makes this the project that he is refused.
  const Scope pay = add_project("acme", {.name = "pay", .creator = anna}, AccessMode::restricted);
  const ActiveProject active{api, ScopeSource::session};

  // Catches ScopeError alone, so another exception fails the test. "no error" turns a refusal that
  // did not happen into a readable mismatch.
  template <class Body>
  static std::string error_of(Body&& body) {
    try {
      body();
    } catch (const ScopeError& error) {
      return error.what();
    }
    return "no error";
  }
};

TEST_F(ScopeTest, ReadingFindsWhatTheCallerMeans) {
  // Blank names count as missing. " " with "scratch" is not found in acme, the active workspace,
  // and so falls back to default. The last two cases reach acme/api by its slash, even though
  // "nowhere" does not exist.
  const struct {
    scope::Names names;
    Scope scope;
    const char* source;
  } cases[] = {
      {{}, api, "session"},
      {{" ", ""}, api, "session"},
      {{"acme", " api "}, api, "explicit"},
      {{{}, "api"}, api, "explicit"},
      {{" ", "scratch"}, scratch, "explicit"},
      {{"default", "acme/api"}, api, "explicit"},
      {{"nowhere", "acme/api"}, api, "explicit"},
  };
  for (const auto& [names, expected, source] : cases) {
    const ResolvedScope found = scope::for_reading(db, names, everybody, active);
    EXPECT_EQ(found.ids, expected);
    EXPECT_EQ(record::name(found.source), source);
    // Only these two projects are expected in the table, so the label follows from the id.
    EXPECT_EQ(found.label(), expected == api ? "acme/api" : "default/scratch");
  }
}

TEST_F(ScopeTest, EveryRefusalSaysWhatToDo) {
  const ActiveProject guessed{api, ScopeSource::shared_slot, true};
  const Viewer as_ben{.user = ben};
  const auto reading = [&](scope::Names names, const ActiveProject& active) {
    return error_of([&] { scope::for_reading(db, names, as_ben, active); });
  };
  // Each write gets the guessed project as the active one. That matters only for the call without
  // names, as for_writing doesn't look at it otherwise.
  const auto writing = [&](scope::Names names, std::optional<AccessMode> creates = {}) {
    return error_of([&] { scope::for_writing(db, names, as_ben, guessed, creates); });
  };
  constexpr AccessMode open = AccessMode::open;

  EXPECT_EQ(reading({"acme", {}}, active), "workspace and project must be provided together");
  // The same lone project name would be searched for when reading, as the case with "apo" below
  // shows.
  EXPECT_EQ(writing({{}, "api"}), "workspace and project must be provided together");
  EXPECT_EQ(reading({"acmee", "api"}, active), "workspace 'acmee' not found");
  EXPECT_EQ(reading({"acme", "apo"}, active), "project 'apo' not found in workspace 'acme'");
  // A Beginning, even an empty one, marks the names as the server's own and so changes the
  // message.
  EXPECT_EQ(reading({"acme", "apo", scope::Beginning{}}, active),
            "project 'apo' not found in workspace 'acme': you work there, and nothing is remembered of it yet");
  EXPECT_EQ(writing({"acme", "apo"}), "project 'apo' not found in workspace 'acme'");
  // Creation is allowed here, yet the slash prevents it: a project "team/web" is not made, and the
  // caller is told how to split the name.
  EXPECT_EQ(
      writing({"acme", "team/web"}, open),
      "project 'team/web' not found in workspace 'acme'; project names never contain '/': pass "
      "workspace \"team\" and project \"web\" as separate arguments");
  // Two slashes don't make a pair, so the advice is left out.
  EXPECT_EQ(reading({"acme", "a/b/c"}, active), "project 'a/b/c' not found in workspace 'acme'");
  EXPECT_EQ(reading({{}, "apo"}, active), "project 'apo' not found in the active or default workspace");
  // api was added after scratch and is listed first. pay is left out because ben may not read it.
  const std::string unclear = writing({});
  EXPECT_THAT(unclear, testing::EndsWith("the latest first): acme/api, default/scratch")) << "not pay";
  EXPECT_EQ(reading({}, guessed), unclear);
  EXPECT_EQ(
      reading({"acme", "pay"}, active),
      "not authorized for pay. This is an access problem, not an empty memory — ask the server "
      "operator to grant you read access on it.");
  EXPECT_EQ(
      writing({"acme", "pay"}),
      "not authorized for pay: this needs write access. project access is restricted; root, the "
      "project creator, or a matching grant is required");
  // The old name still leads to the project after the rename, and the refusal must repeat "pay"
  // without giving away "layoffs".
  projects::rename(db, pay, "layoffs", {});
  EXPECT_THAT(reading({"acme", "pay"}, active), testing::StartsWith("not authorized for pay."));
  // Creation is allowed, so it is the guard for profiles that refuses. Ben's own profile name is
  // not in the list, since it would pass.
  for (const std::string& name :
       {std::string("_profile"), project_names::private_profile_of(anna)}) {
    EXPECT_EQ(writing({"default", name}, open),
              "profile projects are reserved: write profile entries with scope \"profile\", which "
              "resolves your own profile");
  }
  EXPECT_EQ(error_of([&] { scope::by_names(db, " ", "api", as_ben, Access::read); }),
            "scope workspace cannot be empty");
  // The id is real, but its project lies in acme.
  EXPECT_EQ(error_of([&] { scope::by_id(db, "default", api.project, as_ben, Access::read); }),
            "project '" + api.project.text() + "' not found in workspace 'default'");
  EXPECT_EQ(
      error_of([&] { scope::own_profile({}); }),
      "this server keeps a private profile per database user; authenticate with your own API key "
      "to read or write yours");
  // The error is built directly, to show that a number fills the placeholder too.
  EXPECT_EQ(ScopeError(ScopeError::Kind::too_many_scopes, 8).what(),
            std::string("at most 8 scopes are allowed"));
}

TEST_F(ScopeTest, OnlyAWriteThatMayDoSoCreates) {
  const Viewer as_ben{.user = ben};
  // Neither the workspace "new" nor its projects exist at first, so the first call makes both.
  const auto create = [&](std::string_view project) {
    return scope::for_writing(db, {"new", std::string(project)}, as_ben, active,
                              AccessMode::restricted);
  };
  const ResolvedScope web = create("web");
  EXPECT_EQ(web.label(), "new/web");
  // The second call finds what the first one made and doesn't make another.
  EXPECT_EQ(create("web").ids, web.ids);
  // "Web" differs from the existing "web" only in its capital, so it counts as a typing error. The
  // next line shows the same for the workspace, and depends on "new" having been made above.
  EXPECT_EQ(error_of([&] { create("Web"); }), "project 'Web' not found in workspace 'new'");
  EXPECT_EQ(error_of([&] { scope::for_writing(db, {"New", "api"}, as_ben, active, AccessMode::open); }), "workspace 'New' not found");
  // The project was made restricted, so another user may not even read it.
  EXPECT_TRUE(access::denial(db, {.user = anna}, web.ids.project, Access::read)) << "it is ben's";
}

TEST_F(ScopeTest, AProjectGetsTheCanonicalNameByWhichItIsCalled) {
  // The identity from the git remote is what lets "acme-web" find a project that is stored as
  // "web".
  const Scope web = add_project(
      "acme", {.name = "web", .identity = {{"host/acme/web", IdentitySource::git_remote}}});
  // Reading accepts the canonical name but leaves the stored one alone; only the write that
  // follows renames.
  EXPECT_EQ(scope::for_reading(db, {"acme", "acme-web"}, everybody, active).project, "web");
  const ResolvedScope renamed = scope::for_writing(db, {"acme", "acme-web"}, everybody, active);
  EXPECT_EQ(renamed.ids, web);
  EXPECT_EQ(renamed.project, "acme-web");
  EXPECT_EQ(renamed.earlier_name, "web");
  // By now the project bears this name, so there is no earlier one to report.
  EXPECT_EQ(scope::for_writing(db, {"acme", "acme-web"}, everybody, active).earlier_name,
            std::nullopt);
}

TEST_F(ScopeTest, APrivateProfileIsItsOwnersWhoeverMadeIt) {
  const Viewer as_anna{.user = anna};
  const scope::FullName name = scope::own_profile(as_anna);
  EXPECT_FALSE(scope::find(db, name, as_anna, Access::read));
  // The unrestricted viewer makes the profile, yet anna can write to it afterwards: the name
  // decides whose it is, not the creator.
  const ResolvedScope profile = scope::get_or_create(db, name, everybody);
  EXPECT_EQ(scope::find(db, name, as_anna, Access::write)->ids, profile.ids);
  EXPECT_EQ(scope::get_or_create(db, name, as_anna).ids, profile.ids);
  // For ben the profile exists but is denied, which throws; an empty result would mean that there
  // is none.
  EXPECT_THROW(scope::find(db, name, {.user = ben}, Access::read), ScopeError);
}

TEST_F(ScopeTest, WhoeverEndsAProjectCallsItExactly) {
  const RepositoryIdentity repository{"host/acme/web", IdentitySource::git_remote};
  const Scope web = add_project("acme", {.name = "acme-web", .identity = repository});
  const auto found = [&](const scope::ExactName& name) { return scope::exactly(db, name).scope; };
  // for_reading takes "web" for acme-web, while the exact lookup in the next line refuses the same
  // name.
  EXPECT_EQ(scope::for_reading(db, {"acme", "web"}, everybody, active).ids, web);
  EXPECT_EQ(error_of([&] { found({"acme", "web"}); }), "project 'web' not found in workspace 'acme'");
  EXPECT_EQ(found({"acme", "acme-web"}), web);
  EXPECT_EQ(found({.workspace = "acme", .project_id = web.project.text()}), web);

  projects::rename(db, web, "shop", {});
  // Although creation is allowed, the former name leads back to the renamed project, and no second
  // one is made.
  EXPECT_EQ(scope::for_writing(db, {"acme", "acme-web"}, everybody, active, AccessMode::open).ids, web);
  EXPECT_EQ(error_of([&] { found({"acme", "acme-web"}); }),
            "project 'acme-web' not found in workspace 'acme'; what was called so is 'acme/shop' now");
  EXPECT_EQ(error_of([&] { found({.workspace = "default", .project_id = web.project.text()}); }),
            fmt::format("project '{}' not found in workspace 'default'", web.project.text()));
  EXPECT_EQ(error_of([&] { found({"acme"}); }), "either project or project_id is required");
}

}  // namespace
}  // namespace orvane
