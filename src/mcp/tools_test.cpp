/*
 * Calls the tools through a test server and checks what a client gets back, which is a JSON object
 * on success and often a plain string on refusal. Several tests walk through all_tools(), so a new
 * tool has to meet them without being named here. The others fix exact texts and counts, which
 * have to change together with the tools.
 */
#include "mcp/tools.h"

#include <gmock/gmock.h>

#include "core/agents/own_tools.h"
#include "core/routing.h"
#include "mcp/test_server.h"
#include "store/projects/settings.h"

namespace orvane::mcp {
namespace {

using testing::AllOf;
using testing::AnyOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

struct ToolsTest : testing::Test, TestServer {};

TEST_F(ToolsTest, StatusCountsWhatAProjectHolds) {
  store.write("fill", [&](db::Connection& db) {
    // An old and a latest version of the same path: that is why pages_all is 2 and pages_latest 1
    // below.
    for (const bool is_latest : {false, true}) {
      const Uuid page = Uuid::generate();
      db.run(
          "INSERT INTO pages (id, workspace_id, project_id, path, title, tier, body, body_sha256, "
          "is_latest, created_at, updated_at) VALUES (?1, ?2, ?3, 'a.md', 'A', 'semantic', '', "
          "x'', ?4, 0, 0)",
          page, project.workspace, project.project, is_latest);
      // Each version gets a row, so evidence_rows is 2 only if the evidence of the old version
      // counts as well.
      db.run("INSERT INTO page_evidence VALUES (?1, 'session', 's', 0)", page);
    }
  });
  // The whole text is compared, so a new counter or another order of members changes this string
  // too.
  EXPECT_EQ(
      json::write(call("memory_status")),
      R"({"counts":{"pages_latest":1,"pages_all":2,"sessions":0,"observations":0,"evidence_rows":2},)"
      R"("scope":{"workspace":"default","project":"scratch","resolved_by":"default"}})");
}

// Fails, with the tool's name, when a tool is added to all_tools() but is_own_tool does not know
// it.
TEST(OwnToolsTest, EachToolIsKnownAsOurs) {
  for (const Tool& tool : all_tools()) EXPECT_TRUE(is_own_tool(tool.name())) << tool.name();
}

TEST_F(ToolsTest, AWriteTargetMustExistAndIsNeverGuessed) {
  const std::string id = project.project.text();
  const std::string found =
      fmt::format(R"({{"workspace":"default","project":"scratch","project_id":"{}"}})", id);
  // The answer is either the resolved target as JSON or the text of the refusal. A blank project
  // counts as not given, so the second case goes by project_id alone; a workspace alone is refused
  // although it holds a project to choose.
  const struct {
    json::Object arguments;
    std::string answer;
  } cases[] = {
      {{{"workspace", " default "}, {"project", "scratch"}}, found},
      {{{"workspace", "default"}, {"project", " "}, {"project_id", id}}, found},
      {{{"workspace", " "}, {"project", "scratch"}}, "workspace must not be blank"},
      {{{"workspace", "default"}}, "exactly one of project or project_id is required"},
      {{{"workspace", "default"}, {"project", "a"}, {"project_id", id}},
       "project and project_id are mutually exclusive"},
      {{{"workspace", "default"}, {"project_id", "x"}}, "invalid project_id: invalid uuid: x"},
      {{{"workspace", "default"}, {"project", "api"}},
       "project 'api' not found in workspace 'default'. There are (workspace/project, the latest first): default/scratch"},
  };
  for (const auto& [arguments, answer] : cases) {
    const json::Value reply = call("memory_resolve_write_target", arguments);
    EXPECT_EQ(reply.is_string() ? std::string(reply.get_string()) : json::write(reply), answer);
  }
}

// Agents write `id` for `message_id` and `preview` for `dry_run` every day.
TEST_F(ToolsTest, WhatChangesSomethingRunsOnlyIfItKnowsEachArgument) {
  for (const Tool& tool : all_tools()) {
    const json::Value answer = call(tool.name(), {{"preview", true}});
    // An answer that is not a string becomes empty text and so counts as not refusing the
    // argument.
    const std::string text = answer.is_string() ? std::string(answer.get_string()) : "";
    // Compares two truths, so it binds both ways: a tool that changes something must refuse
    // `preview` with this message, and one that only reads must not.
    EXPECT_EQ(text.starts_with("failed to deserialize parameters: unknown field `preview`"), !tool.reads_only())
        << tool.name() << text;
    // Asking for help gives the tool's name back instead of running it, even though no required
    // argument is passed.
    for (const json::Value& wish : {json::Value(true), json::Value("true"), json::Value(1)})
      EXPECT_EQ(json::text_of(call(tool.name(), {{"help", wish}}), "name"), tool.name());
  }

  const auto page = [](json::Object more) {
    json::Object page = {{"path", "notes/a.md"}, {"body", "# A"}, {"create_only", true}};
    for (const auto& member : more) page.insert(member);
    return json::Object{{"workspace", "default"}, {"project", "scratch"}, {"pages", json::Array{std::move(page)}}};
  };
  // Inside a page the other spelling is not accepted, unlike `dryRun` at the top level in the next
  // test; the answer names the right field and where it went wrong.
  EXPECT_THAT(std::string(call("memory_write_pages_batch", page({{"expiresAt", "2030-01-01"}})).as_string()),
              AllOf(HasSubstr("`expires_at`"), EndsWith(" (at `pages[0]`)")));
  // What clients add to each call is no argument.
  json::Object given = page({});
  given.insert({{"wait_for_previous", false}, {"help", false}});
  // An object means the write went through. The page is create_only, so this also shows that the
  // refused call above left nothing at notes/a.md.
  EXPECT_TRUE(call("memory_write_pages_batch", given).is_object());
}

TEST_F(ToolsTest, ArgumentsMayBeSpelledAsOtherProgramsDo) {
  write("notes/a.md", "A");
  write("plans/b.md", "B");
  EXPECT_EQ(call("memory_forget_sweep", {{"dryRun", true}}).at("dry_run"), true);
  // Two pages exist, and one hit shows that the prefix was understood and not dropped.
  EXPECT_EQ(call("memory_recent", {{"path-prefix", "plans/"}}).at("hits").as_array().size(), 1U);
  // The complaint about the value proves that `expectedPageId` arrived as the condition of the
  // delete.
  EXPECT_THAT(std::string(call("memory_delete_page", {{"path", "notes/a.md"}, {"expectedPageId", "x"}}).as_string()),
              HasSubstr("is not a page id"));
}

TEST_F(ToolsTest, ARestrictedProjectIsClosedToEveryTool) {
  write("a.md", "secret");
  store.write("restrict", [&](db::Connection& db) {
    project_settings::set_access_mode(db, project.project, AccessMode::restricted, {});
  });
  http::Request request;
  // The level matters: viewer_of would make a root caller unrestricted, and the tools would let it
  // in.
  request.attach(Caller{.level = AuthLevel::user, .user_id = Uuid::generate()});
  const std::string id = Uuid::generate().text();
  // Together they suit every tool.
  const json::Object arguments = {{"workspace", "default"},
                                  {"project", "scratch"},
                                  {"path", "a.md"},
                                  {"query", "secret"},
                                  {"body", "mine"},
                                  {"summary", "mine"},
                                  {"signal", "wrong"},
                                  {"handoff_id", id},
                                  {"expected_page_id", id},
                                  {"from_workspace", "default"},
                                  {"from_project", "scratch"},
                                  {"to_workspace", "default"},
                                  {"to_project", "scratch"},
                                  {"edits", json::Array()},
                                  {"pages", {{{"path", "b.md"}, {"body", "mine"}}}}};
  for (const Tool& tool : all_tools()) {
    if (!takes_scope(tool.definition())) continue;
    json::Object known;
    // Passes on just what the tool's schema lists, since a tool that changes something refuses
    // unknown fields, and that refusal would hide the one about access. A new tool with scope and
    // another required argument needs a value in the table above.
    for (const auto& argument : arguments)
      if (tool.definition().at("inputSchema").at("properties").as_object().contains(argument.key()))
        known.insert(argument);
    const json::Value answer = call(server, tool.name(), std::move(known), &request);
    // An object would mean that the tool served the caller. ASSERT stops here because the next
    // line reads the answer as a string.
    ASSERT_TRUE(answer.is_string()) << tool.name() << json::write(answer);
    EXPECT_THAT(std::string(answer.get_string()),
                AnyOf(StartsWith("not authorized for scratch"), HasSubstr("root-only"), HasSubstr("not configured")))
        << tool.name();
  }
}

TEST_F(ToolsTest, RoutingComesReadyToInstall) {
  const json::Value full = call("memory_install_self_routing");
  const json::Value compact = call("memory_install_self_routing", {{"compact", true}});
  for (const json::Value* answer : {&full, &compact}) {
    // Both lengths must carry the same markers and heading, with the text closing on a full stop
    // right before the end marker.
    EXPECT_THAT(std::string(json::text_of(*answer, "markered_block")),
                AllOf(StartsWith("<!-- orvane:start -->\n## Long-term memory (orvane)\n"),
                      EndsWith(".\n<!-- orvane:end -->\n")));
  }
  EXPECT_LT(json::text_of(compact, "markered_block").size(),
            json::text_of(full, "markered_block").size());
  // Has to be raised along with the list when a managed skill is added.
  EXPECT_EQ(full.at("managed_skills").as_array().size(), 6u);
  for (const json::Value& skill : full.at("managed_skills").as_array()) {
    // Content must open with front matter built from the very name and description reported beside
    // it, then the marker, a blank line and a heading.
    EXPECT_THAT(
        std::string(json::text_of(skill, "content")),
        StartsWith(fmt::format("---\nname: {}\ndescription: \"{}\"\n---\n{}\n\n# ",
                               json::text_of(skill, "name"), json::text_of(skill, "description"),
                               routing::skill_marker)));
  }
}

}  // namespace
}  // namespace orvane::mcp
