// The tools that tell what happened in a project.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "mcp/test_server.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

using testing::StartsWith;

// Puts sessions straight into the store and asks about them, either without a carrier or, through
// call_in(), as user anna from within a given session.
struct SessionToolsTest : testing::Test, TestServer {
  // Starts an hour back and moves on by a microsecond with each work(), so the order of those
  // calls decides which session is the newest.
  Micros now = now_micros() - micros_per_hour;

  // A session with one prompt.
  std::string work(std::string_view native_id, std::string directory, std::string prompt = "text",
                   std::optional<std::string> owner = {}) {
    // The id is computed from the native one, so a test can name a session by either and work out
    // the same id again.
    const Uuid id = session_uuid_from_native(native_id);
    store.write("work", [&](db::Connection& db) {
      sessions::begin(db, {.id = id,
                           .scope = project,
                           .agent = AgentKind::codex,
                           .directory = std::move(directory),
                           .owner = std::move(owner)});
      observations::insert(db,
                           {.session = id,
                            .scope = project,
                            .kind = HookEvent::user_prompt,
                            .title = "prompt",
                            .body = std::move(prompt)},
                           ++now);
    });
    return id.text();
  }
  json::Value call_in(std::string_view session, std::string_view tool,
                      json::Object arguments = {}) {
    http::Request request;
    request.attach(Caller{.actor = {.user = "anna", .session_id = std::string(session)}});
    return call(server, tool, std::move(arguments), &request);
  }
};

constexpr std::string_view read = "memory_read_session_observations";

TEST_F(SessionToolsTest, ASessionIsReadAsItWasCaptured) {
  const std::string id = work("ses_1", "/srv/api", std::string(201, 'x'));
  // Out-of-range numbers are raised to the minimum, not refused: `limit` 0 becomes 1 and
  // `body_max_chars` 5 becomes 200. Of the 201 characters, 200 are kept and one is reported as
  // omitted. The padded id and the capital in "Desc" are accepted too.
  const json::Value answer = call(
      read, {{"session_id", " ses_1 "}, {"body_max_chars", 5}, {"limit", 0}, {"order", "Desc"}});
  EXPECT_EQ(json::text_of(answer.at("session"), "session_id"), id);
  const json::Value& observation = answer.at("observations").at(0);
  EXPECT_EQ(json::text_of(observation, "body"),
            fmt::format("{:x<200}\n[body truncated; 1 chars omitted]", ""));
  EXPECT_EQ(answer.at("total"), 1);
  EXPECT_EQ(answer.at("limit"), 1);
  EXPECT_EQ(answer.at("order"), "desc");
  EXPECT_EQ(answer.at("body_max_chars"), 200);
}

TEST_F(SessionToolsTest, AnAgentWritesThePageOfASession) {
  const std::string id = work("ses_1", "/srv/api");
  // Differs from the title written below in case and spacing, and still counts as the same title.
  write("notes/login.md", "# Fix login");
  const std::string path = "sessions/" + id + ".md";
  call("memory_write_page", {{"path", path}, {"body", "# Fix  Login\nDone."}, {"session_id", id}});
  const json::Value page = call("memory_read_page", {{"path", path}});
  // The clash is resolved by adding the first eight characters of the session's id; the writer's
  // own spacing is kept, and the heading in the body changes along with the title.
  const std::string title = fmt::format("Fix  Login (session {})", id.substr(0, 8));
  EXPECT_EQ(json::text_of(page, "title"), title);
  EXPECT_EQ(json::text_of(page, "body"), "# " + title + "\nDone.");
  const json::Value& frontmatter = page.at("frontmatter");
  // Taken from the session, since the call names no agent.
  EXPECT_EQ(json::text_of(frontmatter, "agent"), "codex");
  EXPECT_EQ(json::text_of(frontmatter, "consolidated_by"), "agent");
  EXPECT_EQ(json::text_of(frontmatter, "tier"), "episodic");
}

TEST_F(SessionToolsTest, WithoutAnIdTheNewestOtherSessionIsRead) {
  EXPECT_EQ(call(read), "no other session in default/scratch; pass session_id to read one");
  const std::string older = work("older", "/srv/api"), other = work("other", "/srv/web");
  // Belongs to another user, so it must not be picked, though it is newer than "older" and shares
  // its directory.
  work("hidden", "/srv/api", "text", "user:ben");
  const std::string own = work("own", "/srv/api");
  const auto seen_from = [&](std::string_view session, json::Object arguments = {}) {
    const json::Value answer = call_in(session, read, std::move(arguments));
    return std::string(json::text_of(answer.at("session"), "session_id"));
  };
  // The same directory outweighs age: "other" is newer but worked in /srv/web.
  EXPECT_EQ(seen_from("own"), older) << "it worked in the same directory";
  // No other session worked in /srv/web, so the newest one is taken, as it is for a caller whose
  // session isn't recorded.
  EXPECT_EQ(seen_from("other"), own);
  EXPECT_EQ(seen_from("unknown"), own);
  // The word "current", in any case, asks for the caller's own session, which is otherwise passed
  // over.
  EXPECT_EQ(seen_from("own", {{"session_id", "CURRENT"}}), own);
}

TEST_F(SessionToolsTest, RefusalsTellWhatToDo) {
  work("hidden", "/srv/api", "text", "user:ben");
  work("seen", "/srv/api");
  add_project("other");
  // A hidden session is reported as if it didn't exist, while a visible one in another project is
  // reported with the place where it worked. Values are quoted back trimmed, and of the two kinds
  // the message names the one that is wrong.
  const struct {
    json::Object arguments;
    std::string_view message;
  } cases[] = {
      {{{"session_id", "hidden"}}, "session hidden not found in default/scratch"},
      {{{"session_id", "seen"}, {"workspace", "default"}, {"project", "other"}},
       R"(session seen not found in default/other; it worked in workspace "default", project "scratch")"},
      {{{"session_id", "current"}}, "session_id \"current\" needs the session this client runs in"},
      {{{"order", " newest "}}, "unknown order \"newest\": pass \"asc\" or \"desc\""},
      {{{"kinds", {"stop", " subagent-stop "}}}, "unknown observation kind: subagent-stop"},
  };
  // Refusals are plain text, not an object, and may go on after the part compared here.
  for (const auto& [arguments, message] : cases)
    EXPECT_THAT(std::string(call(read, arguments).as_string()), StartsWith(message));
}

TEST_F(SessionToolsTest, TheBriefingNamesWhereOneCouldGoOn) {
  work("s1", "/srv/api");
  work("s2", "/srv/api");
  write("_rules/style.md", "text");
  // The limit of 0 is raised to 1, so just the newest session is listed, while the count still
  // covers both.
  const json::Value answer =
      call_in("s2", "memory_briefing", {{"recent_sessions_limit", 0}, {"settled_first", true}});
  EXPECT_EQ(answer.at("counts").at("sessions"), 2);
  EXPECT_EQ(answer.at("settled").at(0).at("path"), "_rules/style.md");
  // `now` is still the time of the prompt in "s2", the last one recorded, and so its last
  // activity.
  EXPECT_EQ(json::write(answer.at("recent_sessions")),
            json::write({{{"session_id", session_uuid_from_native("s2").text()},
                          {"agent_kind", "codex"},
                          {"cwd", "/srv/api"},
                          {"last_activity_at", rfc3339(now)},
                          {"ended", false},
                          {"handed_off", false},
                          {"current", true}}}));
  EXPECT_EQ(answer.at("scope").at("project"), "scratch");
  // Without `settled_first` the member is missing altogether, not empty.
  EXPECT_FALSE(call("memory_briefing").as_object().contains("settled"));
}

}  // namespace
}  // namespace orvane::mcp
