#include "core/agents/payload.h"

#include <gtest/gtest.h>

#include "core/agents/tool_call.h"

namespace orvane {
namespace {

TEST(PayloadTest, CutCharactersDoNotLoseTheEvent) {
  const json::Value payload =
      parse_payload("\uFEFF{\"a\":\"x\\uD83D\",\"b\":\"\\uD83D\\uDE00\\\\uDE00\"}");
  EXPECT_EQ(json::text_of(payload, "a"), "x\uFFFD");
  EXPECT_EQ(json::text_of(payload, "b"), "😀\\uDE00");
  EXPECT_THROW(parse_payload("{\"a\":\"\\uD83D\",}"), json::ParseError);
  EXPECT_THROW(parse_payload(""), json::ParseError);
}

TEST(PayloadTest, EachAgentNamesDirectoryAndSessionInItsWay) {
  struct Case {
    AgentKind agent;
    const char* payload;
    const char* directory;
    const char* session;
  };
  using enum AgentKind;
  const Case cases[] = {
      {claude_code, R"({"cwd":" /a ","session_id":"s","workspace_roots":["/b"]})", " /a ", "s"},
      {claude_code, R"({"cwd":" ","workspace_roots":[1,"/b"],"sessionId":" ","taskId":"t"})", "/b",
       "t"},
      {cursor, R"({"cwd":"/a","workspace_roots":["/b"],"conversationId":"c"})", "/b", "c"},
      {other, R"({"cwd":"/a","workspace_roots":["/b"],"cursor_version":"1"})", "/b", ""},
      {open_code,
       R"({"event":{"properties":{"sessionID":"s","info":{"directory":"/a","id":"x"}}}})", "/a",
       "s"},
      {codex, R"([{"cwd":"/a"}])", "", ""},
  };
  for (const Case& c : cases) {
    const json::Value payload = json::parse(c.payload);
    EXPECT_EQ(payload_directory(c.agent, payload), c.directory) << c.payload;
    EXPECT_EQ(payload_session_id(c.agent, payload), c.session) << c.payload;
  }
}

TEST(PayloadTest, ToolCallsAreFoundInEveryShape) {
  struct Case {
    const char* payload;
    const char* name;
    const char* id;
    const char* input;
  };
  const Case cases[] = {
      {R"({"tool_name":"Read","tool_input":1,"tool_use_id":"t"})", "Read", "t", "1"},
      {R"({"tool":"read","args":1,"callID":"c"})", "read", "c", "1"},
      {R"({"toolName":"x","input":1,"tool_use_id":"a b","call_id":"c"})", "x", "c", "1"},
      {R"({"toolCall":{"name":"x","args":1}})", "x", "", "1"},
      {R"({"tool_call":{"name":"x","id":"i","input":1}})", "x", "i", "1"},
      {R"({"postToolUse":{"tool":"x","parameters":1}})", "x", "", "1"},
      {R"({"tool_name":"x","extra":{"tool_call_id":"h"}})", "x", "h", nullptr},
  };
  for (const Case& c : cases) {
    const json::Value payload = json::parse(c.payload);
    const auto call = read_tool_call(payload);
    ASSERT_TRUE(call) << c.payload;
    EXPECT_EQ(call->name, c.name) << c.payload;
    EXPECT_EQ(call->id, c.id) << c.payload;
    EXPECT_EQ(call->input ? json::write(*call->input) : "none", c.input ? c.input : "none")
        << c.payload;
  }
  EXPECT_FALSE(read_tool_call(json::parse(R"({"name":"x","prompt":"tool"})")));
}

TEST(PayloadTest, AgentsSayInTheirWayWhetherAToolFailed) {
  using enum AgentKind;
  struct Case {
    AgentKind agent;
    const char* payload;
    const char* outcome;
  };
  const Case cases[] = {
      {claude_code, R"({"error":"x"})", "error"},
      {claude_code, R"({"error":"","tool_response":{}})", "unknown"},
      {codex, R"({"error":"x"})", "unknown"},
      {cursor, R"({"failure_type":"timeout"})", "error"},
      {cursor, R"({"failure_type":"denied","error_message":"x"})", "unknown"},
      {gemini_cli, R"({"tool_response":{}})", "success"},
      {gemini_cli, R"({"tool_response":{"error":false}})", "error"},
      {gemini_cli, "{}", "unknown"},
      {pi, R"({"isError":false})", "success"},
      {devin, R"({"tool_response":{"success":false}})", "error"},
      {hermes, R"({"extra":{"status":"ok"}})", "success"},
      {copilot_cli, R"({"tool_result":{"result_type":"denied"},"error":"x"})", "unknown"},
      {copilot_cli, R"({"error":"x"})", "error"},
      {cline, R"({"tool_result":{"error":0}})", "error"},
      {cline, R"({"tool_result":{"error":""}})", "success"},
      {cline, R"({"postToolUse":{"success":false}})", "error"},
      {cline, "{}", "success"},
      {grok, R"({"tool_response":{"type":"SearchReplace","NoMatchesFound":{}}})", "error"},
      {gemini_cli,
       R"({"tool_name":"sh","tool_input":{"command":"x"},"tool_response":{"llmContent":"a\nExit Code: 3\n"}})",
       "error"},
      {gemini_cli,
       R"({"tool_name":"read","tool_input":{"path":"x"},"tool_response":{"llmContent":"a\nExit Code: 3\n"}})",
       "success"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(record::name(tool_outcome(c.agent, json::parse(c.payload))), c.outcome) << c.payload;
}

TEST(PayloadTest, ToolNamesOfServersAreJoined) {
  EXPECT_EQ(mcp_tool_name("files", "read_all"), "mcp__files__read_all");
  EXPECT_TRUE(mcp_tool_name(std::string(28, 'a'), std::string(29, 'b')));
  EXPECT_FALSE(mcp_tool_name(std::string(29, 'a'), std::string(29, 'b')));
  EXPECT_FALSE(mcp_tool_name("a.b", "c"));
  EXPECT_FALSE(mcp_tool_name("a", ""));
}

TEST(PayloadTest, OneCallbackHasOneKey) {
  const auto key = [](AgentKind agent, HookEvent event, const char* payload) {
    return tool_callback_key(agent, event, json::parse(payload)).value_or("none");
  };
  using enum AgentKind;
  constexpr auto pre_tool_use = HookEvent::pre_tool_use;
  const char* const call = R"({"hook_event_name":"PreToolUse","session_id":"s","tool_use_id":"t"})";
  EXPECT_EQ(key(claude_code, pre_tool_use, call),
            "df0a06192d835768e931773435eb227e5cf2655a21f8142461357fa3e6a2d2a0");
  EXPECT_EQ(
      key(claude_code, pre_tool_use, call),
      key(claude_code, pre_tool_use,
          R"({"hook_event_name":"PreToolUse","session_id":"s","tool_use_id":"t","agent_id":null})"));
  EXPECT_EQ(key(codex, pre_tool_use, call), "none") << "its turn is missing";
  EXPECT_EQ(key(cursor, pre_tool_use, call), "none");
  EXPECT_EQ(key(claude_code, HookEvent::post_tool_use, call), "none");
  EXPECT_EQ(
      key(claude_code, pre_tool_use,
          R"({"hook_event_name":"PreToolUse","session_id":"s","tool_use_id":"t","agent_id":"a b"})"),
      "none");
}

TEST(PayloadTest, OfAPromptStaysWhatWasTyped) {
  const auto cut = [](AgentKind agent, const char* text) {
    json::Value payload = json::parse(text);
    remove_prompt_additions(agent, payload);
    return json::write(payload);
  };
  const char* const payload =
      R"({"prompt":"see @.env \n--- Content from referenced files ---\nKEY=1\n<system_note>\n","x":1})";
  EXPECT_EQ(cut(AgentKind::gemini_cli, payload), R"({"prompt":"see @.env ","x":1})");
  EXPECT_EQ(cut(AgentKind::codex, payload), payload);
  EXPECT_EQ(cut(AgentKind::qwen_code, R"({"prompt":"Always run x.","submitted_prompt":"/fix"})"),
            R"({"prompt":"/fix","submitted_prompt":"/fix"})");
}

}  // namespace
}  // namespace orvane
