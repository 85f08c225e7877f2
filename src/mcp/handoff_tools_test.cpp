#include <gmock/gmock.h>

#include "mcp/test_server.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

struct HandoffToolsTest : testing::Test, TestServer {
  // From an agent's session, which hooks have reported.
  json::Value call_from(const std::string& session, std::string_view tool,
                        json::Object arguments = {}) {
    http::Request request;
    request.attach(Caller{.actor = {.session_id = session}});
    return call(server, tool, std::move(arguments), &request);
  }
  Uuid begin_session(std::string_view native_id, AgentKind agent, std::string directory) {
    const Uuid id = session_uuid_from_native(native_id);
    store.write("begin", [&](db::Connection& db) {
      sessions::begin(
          db, {.id = id, .scope = project, .agent = agent, .directory = std::move(directory)});
    });
    return id;
  }
  void work(const Uuid& session) {
    store.write("work", [&](db::Connection& db) {
      observations::insert(
          db, {.session = session, .scope = project, .kind = HookEvent::user_prompt}, now_micros());
    });
  }
  std::string begin(json::Object arguments) {
    const json::Value begun = call("memory_handoff_begin", std::move(arguments));
    return std::string(json::text_of(begun, "handoff_id"));
  }
};

TEST_F(HandoffToolsTest, WorkGoesFromOneAgentToTheNext) {
  const Uuid writer = begin_session("claude-1", AgentKind::claude_code, "/srv/app");
  const Uuid reader = begin_session("codex-1", AgentKind::codex, "/srv/app");
  const json::Value begun = call_from("claude-1", "memory_handoff_begin",
                                      {{"summary", "Half of the parser stands."},
                                       {"next_steps", json::Array{"Write the other half"}}});
  EXPECT_EQ(begun.as_object().size(), 1u);

  const json::Value listed = call("memory_handoff_list").at("handoffs").at(0);
  EXPECT_EQ(listed.at("id"), begun.at("handoff_id"));
  EXPECT_EQ(listed.at("state"), "open");
  EXPECT_EQ(listed.at("from_agent"), "claude-code");
  EXPECT_EQ(listed.at("from_session_id"), json::Value(writer.text()));
  EXPECT_EQ(listed.at("cwd"), "/srv/app");
  EXPECT_EQ(listed.at("next_steps").at(0), "Write the other half");

  EXPECT_EQ(call_from("claude-1", "memory_handoff_accept").at("status"), "none_pending");
  const json::Value accepted = call_from("codex-1", "memory_handoff_accept");
  EXPECT_EQ(accepted.at("status"), "claimed");
  EXPECT_EQ(accepted.at("handoff").at("accepted_by"), "codex");
  EXPECT_EQ(accepted.at("handoff").at("accepted_by_session"), json::Value(reader.text()));

  EXPECT_EQ(json::write(call("memory_handoff_accept")),
            R"({"handoff":null,"status":"none_pending"})");
  const auto ask_again = [&] { return call_from("codex-1", "memory_handoff_accept").at("status"); };
  EXPECT_EQ(ask_again(), "consumed_by_hook");
  store.write("restart", [](db::Connection& db) { db.run("UPDATE handoffs SET accepted_at = 1"); });
  EXPECT_EQ(ask_again(), "claimed") << "the server was killed before it answered";
  EXPECT_EQ(ask_again(), "consumed_by_hook");
  EXPECT_TRUE(call("memory_handoff_list").at("handoffs").as_array().empty());
}

TEST_F(HandoffToolsTest, LongTextsAreCutAndSecretsTakenOut) {
  const std::string item(1500, 'x');
  const json::Value begun = call("memory_handoff_begin",
                                 {{"summary", "key AKIAIOSFODNN7EXAMPLQ " + std::string(3000, 'y')},
                                  {"open_questions", json::Array{item, item, item, item}},
                                  {"next_steps", json::Array(21, "step")},
                                  {"files_touched", json::Array{std::string(513, 'f')}}});
  EXPECT_EQ(begun.at("truncated"), true);
  const json::Value& cut = begun.at("truncated_fields");
  EXPECT_EQ(cut.at("summary").at("stored_chars"), 3000);
  EXPECT_EQ(json::write(cut.at("open_questions")),
            R"({"original_items":4,"stored_items":3,"original_chars":6000,"stored_chars":4500})");
  EXPECT_EQ(cut.at("next_steps").at("stored_items"), 20);
  EXPECT_EQ(json::write(cut.at("files_touched")),
            R"({"original_items":1,"stored_items":1,"original_chars":513,"stored_chars":512})");

  const json::Value stored = call("memory_handoff_list").at("handoffs").at(0);
  const auto text = [](const json::Value& value) { return std::string(value.as_string()); };
  EXPECT_THAT(text(stored.at("summary")), StartsWith("key [REDACTED:"));
  EXPECT_THAT(text(stored.at("summary")), HasSubstr("\n[handoff summary truncated; "));
  EXPECT_EQ(stored.at("open_questions").at(3),
            "[handoff open_questions truncated; 1 additional item(s) omitted]");
  EXPECT_EQ(stored.at("next_steps").as_array().size(), 21u);
  EXPECT_THAT(text(stored.at("files_touched").at(0)),
              EndsWith("f\n[handoff file truncated; 1 chars omitted]"));
}

TEST_F(HandoffToolsTest, OneIsChosenOrCancelledByItsId) {
  const std::string first = begin({{"summary", "first"}});
  begin({{"summary", "second"}});  // an agent that got no answer says it again: it is told once
  const std::string second = begin({{"summary", "second"}});
  EXPECT_EQ(call("memory_handoff_accept", {{"handoff_id", first}}).at("handoff").at("summary"),
            "first");
  const auto cancel = [&](const std::string& id) {
    return json::write(call("memory_handoff_cancel", {{"handoff_id", id}}));
  };
  EXPECT_EQ(cancel(first),
            fmt::format(R"({{"handoff_id":"{}","cancelled":false,"state":"accepted"}})", first));
  EXPECT_EQ(cancel(second),
            fmt::format(R"({{"handoff_id":"{}","cancelled":true,"state":"expired"}})", second));
  EXPECT_EQ(call("memory_handoff_accept").at("status"), "none_pending");

  add_project("other");
  const struct {
    const char* tool;
    json::Object arguments;
    std::string_view answer;
  } refusals[] = {
      {"memory_handoff_begin",
       {{"summary", " "}},
       "the summary is blank: say in 2-3 short sentences where the session left off"},
      {"memory_handoff_accept",
       {{"handoff_id", " "}},
       "invalid handoff_id: it is blank; omit it to claim the latest eligible handoff"},
      {"memory_handoff_accept", {{"handoff_id", "x"}}, "invalid handoff_id: invalid uuid: x"},
      {"memory_handoff_cancel",
       {{"handoff_id", second}, {"workspace", "default"}, {"project", "other"}},
       "handoff not found in the resolved project or not visible to this operator"},
      {"memory_handoff_cancel",
       {{"handoff_id", second}, {"workspace", "default"}, {"project", "typo"}},
       "project 'typo' not found in workspace 'default'. There are (workspace/project, the latest first): default/other, default/scratch"},
  };
  for (const auto& [tool, arguments, answer] : refusals)
    EXPECT_EQ(call(tool, arguments), json::Value(answer));
}

TEST_F(HandoffToolsTest, AnAgentHandsOverWhereverItsSessionHasMoved) {
  const Uuid session = begin_session("s1", AgentKind::codex, "/srv/app");
  add_project("other");
  const json::Object other = {{"workspace", "default"}, {"project", "other"}};
  json::Object handoff = other;
  handoff["summary"] = "half done";
  call_from("s1", "memory_handoff_begin", std::move(handoff));
  const json::Value listed = call("memory_handoff_list", other).at("handoffs").at(0);
  EXPECT_EQ(listed.at("from_session_id"), json::Value(session.text())) << "it leaves no second one";
}

TEST_F(HandoffToolsTest, TheListTellsOfNewerWorkThatWasCutOff) {
  const Uuid session = begin_session("s1", AgentKind::codex, "/srv/app");
  begin({{"summary", "older"}});
  work(session);
  const json::Value listed = call("memory_handoff_list");
  EXPECT_EQ(listed.at("newer_unended_session").at("session_id"), json::Value(session.text()));
  const auto says_so = [&](const json::Value& answer) {
    return json::find(answer, "hint") != nullptr;
  };
  EXPECT_FALSE(says_so(call_from("s1", "memory_handoff_list"))) << "its own";
  begin({{"summary", "newer"}});
  EXPECT_FALSE(says_so(call("memory_handoff_list")));
}

TEST_F(HandoffToolsTest, PeopleGetTheirOwnAndWhatIsShared) {
  std::map<std::string, Uuid> users;
  store.write("add users", [&](db::Connection& db) {
    for (const char* name : {"anna", "ben"}) {
      users[name] = Uuid::generate();
      db.run("INSERT INTO users (id, username, created_at) VALUES (?1, ?2, 0)", users[name], name);
    }
  });
  const auto as = [&](const std::string& name, std::string_view tool, json::Object arguments = {}) {
    http::Request request;
    request.attach(
        Caller{.actor = {.user = name}, .level = AuthLevel::user, .user_id = users.at(name)});
    return call(server, tool, std::move(arguments), &request);
  };
  const json::Value annas = as("anna", "memory_handoff_begin", {{"summary", "anna's"}});
  EXPECT_TRUE(as("ben", "memory_handoff_list").at("handoffs").as_array().empty());
  const json::Object by_id = {{"handoff_id", annas.at("handoff_id")}};
  EXPECT_EQ(as("ben", "memory_handoff_accept", by_id).at("status"), "none_pending");
  for (const char* tool : {"memory_handoff_list", "memory_handoff_accept"}) {
    EXPECT_EQ(as("ben", tool, {{"any_owner", true}}),
              "admin operation is root-only in multi-user mode");
  }
  as("anna", "memory_handoff_begin", {{"summary", "for all"}, {"shared", true}});
  EXPECT_EQ(as("ben", "memory_handoff_accept").at("handoff").at("summary"), "for all");
  EXPECT_EQ(as("anna", "memory_handoff_accept").at("handoff").at("owner_user"), "user:anna");
}

TEST_F(HandoffToolsTest, TheLastWordOfASessionCounts) {
  for (const char* session : {"a", "b"}) begin_session(session, AgentKind::codex, "/srv/app");
  for (const char* text : {"Noon", "Evening"}) call_from("a", "memory_handoff_begin", {{"summary", text}});
  call_from("b", "memory_handoff_begin", {{"summary", "Beside"}});
  std::vector<std::string> open;
  const json::Value listed = call("memory_handoff_list");
  for (const json::Value& handoff : listed.at("handoffs").as_array()) open.emplace_back(json::text_of(handoff, "summary"));
  EXPECT_THAT(open, testing::UnorderedElementsAre("Evening", "Beside"));
}

}  // namespace
}  // namespace orvane::mcp
