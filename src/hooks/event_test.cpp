/*
 * Feeds hook events, written as query and JSON text, to read_event and to the steps that work on
 * its result: what is kept as an observation, what the capture rules hold back, and who counts as
 * a subagent. The excerpt of an answer and the token report are tested on bare payloads. Many
 * helpers boil a result down to one string, such as title and body with a bar between, so that a
 * case fits on a line. The cases on subagents depend on their order, as one object remembers
 * sessions from event to event.
 */
#include "hooks/event.h"

#include <gmock/gmock.h>

#include "hooks/capture_check.h"
#include "hooks/observation.h"
#include "hooks/subagents.h"
#include "hooks/token_report.h"
#include "hooks/turn_end.h"
#include "hooks/worked_file.h"

namespace orvane::hooks {
namespace {

// Goes through the same parsing of the query as a request does, so values are written as in a URL,
// with `%20` for a blank. A bad query or bad JSON throws here and fails the test.
Event event_of(std::string_view query, std::string_view payload = "{}") {
  return read_event(record::from_query<HookQuery>(query), json::parse(payload));
}

// Payload and query differ on purpose, to show which one wins. The session comes from the payload,
// but its `cwd` is blank and so counts as absent, which leaves `/q` from the query.
TEST(HookEventTest, ThePayloadLeadsAndTheQueryFillsIn) {
  const Event event = event_of(
      "event=SessionStart&agent=claude&session_id=q&cwd=/q&workspace=+&project=api&ingest_key=k-1",
      R"({"session_id":"s","cwd":" "})");
  EXPECT_EQ(event.kind, HookEvent::session_start);
  EXPECT_EQ(event.agent, AgentKind::claude_code);
  EXPECT_EQ(event.session, "s");
  EXPECT_EQ(event.place.directory, "/q");
  // A lone `+` in the query ends as no workspace at all.
  EXPECT_EQ(event.place.workspace, "");
  EXPECT_EQ(event.place.project, "api");
  EXPECT_EQ(event.key, "k-1");
  EXPECT_EQ(event_of("event=Stop&agent=codex", R"({"cursor_version":"1"})").agent,
            AgentKind::cursor);
}

// Antigravity's wrapper is named after server and tool in its arguments, files and read, joined to
// `mcp__files__read`. A Task goes by the type of subagent it starts.
TEST(HookEventTest, AToolThatStartsAnotherGoesByItsName) {
  EXPECT_EQ(event_of("event=PreToolUse&agent=antigravity-cli",
                     R"({"toolCall":{"name":"call_mcp_tool","args":{"ServerName":"files","ToolName":"read"}}})")
                .tool.name,
            "mcp__files__read");
  EXPECT_EQ(event_of("event=PreToolUse&agent=claude-code",
                     R"({"tool_name":"Task","tool_input":{"subagent_type":"explorer"}})")
                .tool.name,
            "explorer");
}

TEST(HookEventTest, WhatDoesNotFitCountsAsNotSaid) {
  // One more than the 64 characters that a key may have. The other two fail by a character:
  // neither `+` nor `/` is allowed in a key.
  const std::string long_key(65, 'k');
  for (const std::string& key : {std::string("+k"), std::string("a/b"), long_key})
    EXPECT_FALSE(event_of("event=x&ingest_key=" + key).key) << key;

  // Joins both parts with a blank, or says "none" when the event has no provenance.
  const auto provenance = [](std::string_view query) {
    const auto found = event_of(query).provenance;
    return found ? found->extension + " " + found->event : "none";
  };
  EXPECT_EQ(provenance("event=my-step&extension=acme"), "acme my-step");
  // A known event does not lend its name, so without a source_event there is no provenance, even
  // though the extension is fine.
  EXPECT_EQ(provenance("event=Stop&extension=acme"), "none");
  EXPECT_EQ(provenance("event=Stop&extension=acme&source_event=done"), "acme done");
  // `%20` becomes a blank inside the extension, which is then no token.
  EXPECT_EQ(provenance("event=Stop&extension=ac%20me&source_event=done"), "none");
}

// An empty list is accepted but leaves has_aliases false. The three queries that throw each miss
// one condition: the first has no remote identity, the second has an empty text where a list
// belongs, and the third does not say that the project comes from a marker.
TEST(HookEventTest, AliasesAreForTheProjectOfARemoteInAMarkerFile) {
  const std::string marked = "event=Stop&project=api&project_src=marker";
  const std::string remote = "&identity=host/acme/api&identity_src=git_remote";
  EXPECT_TRUE(event_of(marked + remote + "&aliases=[\"old\"]").place.has_aliases);
  EXPECT_FALSE(event_of(marked + remote + "&aliases=[]").place.has_aliases);
  for (const std::string& query : {marked + "&aliases=[]", marked + remote + "&aliases=",
                                   "event=Stop&project=api" + remote + "&aliases=[\"old\"]"})
    EXPECT_THROW(event_of(query), AliasError) << query;
}

// --- What is kept --------------------------------------------------------------------------------

std::string kept(std::string_view query, std::string_view payload, const Config& config = {}) {
  // The event is not passed through check_capture or find_worked_file, so the result shows what
  // observation_of does by itself.
  const auto observation = observation_of(event_of(query, payload), config, Sanitizer());
  return observation.title + "|" + observation.body;
}

// The title is the first line with text in it, while the body keeps the line breaks: the image
// part of the first prompt vanishes, and its text part gives " fix it" as title. The same output
// "letmein" is redacted after a command that names `$DB_PASSWORD` and kept after `cat VERSION`, so
// the command decides. An excerpt of version 2 is not read, and the raw answer beside it does not
// take its place.
TEST(ObservationOfEventTest, EachKindKeepsWhatItIsAbout) {
  Config config;
  config.capture_assistant = config.ingest.record_tool_names = true;
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"event=user-prompt", R"({"prompt":[{"type":"image","data":"x"},{"text":"\n fix it\nnow"}]})",
       " fix it|\n fix it\nnow"},
      {"event=user-prompt", R"({"event":{"message":"hello"}})", "hello|hello"},
      {"event=pre-tool-use&agent=claude", R"({"tool_name":"Skill","tool_input":{"skill":"pdf"}})",
       "tool unknown: pdf|tool_family: unknown\n---\n{\"skill\":\"pdf\"}"},
      {"event=post-tool-use&agent=claude",
       R"({"tool_name":"Bash","tool_response":{"stdout":"a","stderr":"b"}})",
       "tool non-file: Bash|tool_family: non-file\noutcome: unknown\n---\na\nb"},
      // Later, nothing would tell what such a word is.
      {"event=post-tool-use&agent=claude",
       R"({"tool_name":"Bash","tool_input":{"command":"echo $DB_PASSWORD"},"tool_response":{"stdout":"letmein","stderr":""}})",
       "tool non-file: Bash|tool_family: non-file\noutcome: unknown\n---\n[REDACTED:secret]"},
      {"event=post-tool-use&agent=codex",
       R"({"tool_name":"Bash","tool_input":{"command":"cat VERSION"},"tool_response":"letmein"})",
       "tool non-file: Bash|tool_family: non-file\noutcome: unknown\n---\nletmein"},
      {"event=post-tool-use&agent=claude",
       R"({"tool_name":"Read","tool_response":{"type":"image","file":{"base64":"x"}}})",
       "tool file: Read|tool_family: file\noutcome: unknown"},
      {"event=post-tool-use&agent=claude",
       R"({"tool_name":"Glob","tool_response":{"filenames":["a","b"]}})",
       "tool search-list: Glob|tool_family: search-list\noutcome: unknown\n---\na\nb"},
      {"event=pre-tool-use&agent=claude",
       R"({"tool_name":"mcp__orvane__memory_query","tool_input":{"query":"a"}})",
       "tool unknown: mcp__orvane__memory_query|tool_family: unknown"},
      {"event=post-tool-use&agent=antigravity-cli",
       R"({"toolCall":{"name":"write_to_file","args":{"CodeContent":"int x;"}}})",
       "tool file: write_to_file|tool_family: file\noutcome: unknown\n---\nint x;"},
      {"event=StopFailure&agent=claude",
       R"({"hook_event_name":"StopFailure","error":"\noverloaded\nagain"})", "overloaded|"},
      {"event=Stop&agent=claude&capture_assistant=1",
       R"({"_orvane_assistant":{"version":1,"excerpt":"done"}})", "stop|done"},
      {"event=Stop&agent=claude&capture_assistant=1",
       R"({"_orvane_assistant":{"version":2,"excerpt":"done"},"last_assistant_message":"raw"})",
       "stop|"},
      {"event=Stop&agent=claude&capture_assistant=1",
       R"({"_orvane_assistant":{"version":1,"excerpt":"x"},"hook_event_name":"Interrupt","reason":"stop"})",
       "interrupted|"},
      {"event=pre-compact", R"({"trigger":"auto"})", "pre-compact|auto"},
  };
  // The payload is printed on failure, because many cases share the same query.
  for (const auto& [query, payload, expected] : cases)
    EXPECT_EQ(kept(query, payload, config), expected) << payload;
}

TEST(ObservationOfEventTest, LongTextsAreCutAfterTheyWereCleaned) {
  // 40 characters in the form of an access token, which the sanitizer replaces by a longer text.
  const std::string secret = "ghp_" + std::string(36, 'a');
  const auto body = [](std::string_view event, const std::string& text) {
    // The text stands under two names, so that one payload serves the prompt as well as the
    // notification.
    const json::Value payload = {{"prompt", text}, {"message", text}};
    const Event read = read_event({.event = std::string(event)}, payload);
    return observation_of(read, {}, Sanitizer()).body;
  };
  const std::string note = body("notification", std::string(1990, 'x') + " " + secret);
  // 1990 bytes of x, a blank, the six bytes of "[REDAC" and three for the ellipsis make 2000. If
  // the text were cut before it was cleaned, the start of the token could stay behind, too short
  // to be recognized.
  EXPECT_EQ(note.substr(1989), "x [REDAC…");
  const std::string prompt = body("user-prompt", std::string(20000, 'a') + std::string(20000, 'b'));
  EXPECT_LE(prompt.size(), 16384u);
  // 40000 bytes less the 23664 left out are 16336, and the note in the middle takes 31 more:
  // 16367, which is within 16384. Text is kept from both ends, hence an a before the note and a b
  // after it.
  EXPECT_THAT(prompt, testing::HasSubstr("a\n...[truncated 23664 bytes]...\nb"));

  const Event long_title =
      event_of("event=user-prompt", R"({"prompt":")" + std::string(81, 'x') + "\"}");
  // 81 characters are one too many: 79 stay, and the ellipsis is the eightieth.
  EXPECT_EQ(observation_of(long_title, {}, Sanitizer()).title, std::string(79, 'x') + "…");
}

TEST(ObservationOfEventTest, AFileIsKnownByItsPlaceInTheCheckout) {
  // The tool's input names another, absolute path throughout, so the expected value can come only
  // from the `_orvane_file` member.
  const auto file = [&](std::string_view tool, std::string_view path) {
    Event event =
        event_of("event=post-tool-use&agent=claude",
                 fmt::format(R"({{"tool_name":"{}","tool_input":{{"file_path":"/srv/api/a"}},)"
                             R"("_orvane_file":{{"version":1,"path":"{}"}}}})",
                             tool, path));
    // read_event leaves the file empty, so this step has to come before the observation is made.
    find_worked_file(event, Sanitizer());
    return observation_of(event, {}, Sanitizer()).file_path.value_or("none");
  };
  EXPECT_EQ(file("Read", "src/main.cpp"), "src/main.cpp");
  // Empty, absolute, leading out of the checkout, with a drive letter, and a private key: none of
  // these is recorded, though the last one is a relative path.
  for (const char* path : {"", "/etc/x", "../a", "C:x", ".ssh/id_rsa"})
    EXPECT_EQ(file("Read", path), "none") << path;
  // The path is good, but Bash is not of the file family.
  EXPECT_EQ(file("Bash", "src/main.cpp"), "none");
}

// This is the hook's side, before anything is sent. The raw answer is taken out of the payload in
// each case, also where no excerpt replaces it: for another kind of event, for an interrupted
// turn, and for an answer of 70,000 characters.
TEST(TurnEndTest, AHookTakesAnExcerptOfTheAnswerAlong) {
  const auto sent = [](std::string_view payload, HookEvent kind = HookEvent::stop) {
    json::Value value = json::parse(payload);
    excerpt_answer(value, AgentKind::codex, kind, Sanitizer());
    return json::write(value);
  };
  const std::string answer = R"({"last_assistant_message":"Done."})";
  EXPECT_EQ(sent(answer), R"({"_orvane_assistant":{"version":1,"excerpt":"Done."}})");
  EXPECT_EQ(sent(answer, HookEvent::notification), "{}");
  EXPECT_EQ(sent(R"({"last_assistant_message":"x","hook_event_name":"Interrupt"})"),
            R"({"hook_event_name":"Interrupt"})");
  EXPECT_EQ(sent(fmt::format(R"({{"last_assistant_message":"{}"}})", std::string(70'000, 'x'))),
            "{}");
}

// --- What is held back ---------------------------------------------------------------------------

TEST(CaptureCheckTest, NoRecordCanKeepWhatAnyRulesHoldBack) {
  // `record` is pasted into the middle of the JSON object, so it has to bring its own trailing
  // comma or be empty.
  const auto body = [](std::string_view tool, std::string_view record) {
    Event event = event_of(
        "event=post-tool-use&agent=claude",
        fmt::format(R"({{"tool_name":"{}","tool_use_id":"t1",{}"tool_response":"secret"}})", tool,
                    record));
    return check_capture(event) ? observation_of(event, {}, Sanitizer()).body : "dropped";
  };
  const auto record = [](std::string_view disposition, std::string_view state,
                         std::string_view family, int paths, std::string_view extraction) {
    return fmt::format(
        R"("_orvane_capture":{{"version":1,"disposition":"{}","policy_state":"{}","tool_family":"{}",)"
        R"("path_count":{},"extraction_state":"{}"}},)",
        disposition, state, family, paths, extraction);
  };
  // What is left when the text is withheld: the facts about the call, without the tool's response.
  const std::string kept = "tool_family: file\ntool_call_id: t1\noutcome: unknown";
  EXPECT_EQ(body("Read", ""), kept + "\n---\nsecret");
  EXPECT_EQ(body("Read", record("drop", "active", "file", 1, "extracted")), "dropped");
  // "keep" in the record does not settle it: a listing from a search for which no path was counted
  // is dropped all the same.
  EXPECT_EQ(body("Grep", record("keep", "active", "search-list", 0, "not-applicable")), "dropped");
  // Read is a file tool, and the record calls it non-file. On such a contradiction the text is
  // withheld and the facts stay.
  EXPECT_EQ(body("Read", record("keep", "active", "non-file", 0, "extracted")), kept);
  // A record of an unknown version withholds the text too, unlike no record at all, as in the
  // first case.
  EXPECT_EQ(body("Read", R"("_orvane_capture":{"version":2},)"), kept);
  // With "metadata-only" the call id goes as well, which the cases above keep.
  EXPECT_EQ(body("file", record("metadata-only", "active", "file", 1, "extracted")),
            "tool_family: file\noutcome: unknown");
}

// For Codex the start of a subagent is reported in the session of the agent itself, so that
// session must not be marked. For Cursor session b is the subagent's own from its start on. Its
// end still counts as the subagent's, and after that the id is forgotten.
TEST(SubagentsTest, ASessionOfASubagentIsRememberedUntilItEnds) {
  Subagents subagents;
  const auto sent = [&](std::string_view agent, std::string_view event, std::string_view session) {
    return subagents.sender(event_of(fmt::format("agent={}&event={}&session_id={}", agent, event,
                                                 session))) != Subagents::Sender::other;
  };
  EXPECT_TRUE(sent("codex", "subagent-start", "a"));
  EXPECT_FALSE(sent("codex", "user-prompt", "a")) << "the session is that of the agent itself";
  EXPECT_FALSE(sent("cursor", "user-prompt", "b"));
  EXPECT_TRUE(sent("cursor", "subagent-start", "b"));
  EXPECT_TRUE(sent("cursor", "user-prompt", "b"));
  EXPECT_TRUE(sent("cursor", "session-end", "b"));
  EXPECT_FALSE(sent("cursor", "user-prompt", "b"));
}

TEST(SubagentsTest, WhatTheirParentDoesIsKept) {
  Subagents subagents;
  const auto is_kept = [&](std::string_view event, std::string_view payload) {
    return subagents.sender(event_of(event, payload)) == Subagents::Sender::other;
  };
  const char* const copilot = "agent=copilot-cli&event=user-prompt";
  // The start arrives in the parent's session a and names b as the child. The event itself is the
  // subagent's, but a must stay unmarked, as the prompt in a shows below.
  EXPECT_FALSE(is_kept("agent=copilot-cli&event=subagent-start",
                       R"({"sessionId":"a","agent_id":"b","parent_agent_id":"a"})"));
  EXPECT_FALSE(is_kept(copilot, R"({"session_id":"b","agent_id":"b","parent_agent_id":"a"})"));
  EXPECT_TRUE(is_kept(copilot, R"({"session_id":"a"})"));

  const char* const grok = "agent=grok&event=user-prompt";
  EXPECT_FALSE(is_kept("agent=grok&event=subagent-start",
                       R"({"session_id":"c","subagentId":"d","subagentType":"explore"})"));
  EXPECT_FALSE(is_kept(grok, R"({"session_id":"d","subagentType":"explore"})"));
  // Nothing in this payload speaks of a subagent. It is recognized because the start above named
  // d, so the calls can't be reordered.
  EXPECT_FALSE(is_kept("agent=grok&event=pre-tool-use", R"({"session_id":"d"})"));
  EXPECT_TRUE(is_kept(grok, R"({"session_id":"c"})"));
}

TEST(TokenReportTest, TakesWhatFitsAndLeavesTheRest) {
  const json::Value payload = json::parse(R"({"_orvane_usage_calls":[
      {"call_id":"c1","input_tokens":5000000000,"output_tokens":2,"cache_write_tokens":0,
       "cache_read_tokens":0,"model":" m ","context":{"turn_id":"a b","recorded_at":"soon","tools":[
         {"id":"t1","name":"Bash","relation":"requested"},{"id":"t2","name":" ","relation":"turn"}]}},
      {"call_id":"a/b","input_tokens":1,"output_tokens":2,"cache_write_tokens":0,"cache_read_tokens":0},
      {"callId":"c2","input_tokens":1,"output_tokens":2,"cache_write_tokens":0},
      7],"_orvane_usage":{"input_tokens":"3","output_tokens":4,"cache_read_tokens":-1}})");
  const TokenReport report = token_report(payload, Sanitizer());
  // Of four entries one is left: "a/b" does not do as an id, the third lacks `cache_read_tokens`,
  // and 7 is no object.
  ASSERT_EQ(report.calls.size(), 1u);
  const usage::Call& call = report.calls[0];
  // 5,000,000,000 is brought down to the highest count taken, and the call is not lost for it.
  EXPECT_EQ(call.tokens.input, 1'000'000'000u);
  EXPECT_EQ(call.model, "m");
  // "a b" has a blank in it and "soon" is no time, so both are left out while the call stays.
  EXPECT_FALSE(call.turn || call.answered_at);
  // The second tool has a blank name.
  ASSERT_EQ(call.tools.size(), 1u);
  EXPECT_EQ(call.tools[0].name, "Bash");
  EXPECT_EQ(report.total->output, 4u);
  // The total is read more leniently than a call: the text "3" and the -1 count as 0, and the
  // output beside them is kept.
  EXPECT_EQ(report.total->input + report.total->cache_read, 0u);
}

}  // namespace
}  // namespace orvane::hooks
