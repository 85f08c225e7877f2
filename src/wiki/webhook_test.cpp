/*
 * Runs webhooks against a small local HTTP server that plays prepared answers, and compares raw
 * requests, error texts and the page that is left. The tests follow the life of a webhook: its
 * settings are read, it is chosen for an operation, it sends a request, and its answer changes the
 * page, refuses it or means nothing. They start from guard_at and alter what a case is about. The
 * function outcome folds a page or a refusal into one string, so that both fit into one table.
 */
#include "wiki/webhook.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"

namespace orvane {
namespace {

using enum AdmissionOp;
using Kind = AdmissionError::Kind;

// Each webhook keeps a reference to it, so it stands at namespace scope and outlives the webhooks
// that the tests build.
const Sanitizer sanitizer;

// Hears of write_page alone, in whatever project, and rejects on failure, so that a refusal or a
// missing verdict shows as an exception unless a test sets another policy.
WebhookConfig guard_at(const std::string& url) {
  return {.name = "guard",
          .url = url,
          .failure_policy = FailurePolicy::reject,
          .events = {write_page}};
}

TEST(WebhookTest, SettingsThatCannotWorkAreRefused) {
  const TestDirectory directory;
  const auto file = [&](const char* name, std::string_view content) {
    files::replace(directory.path() / name, content);
    return directory.path() / name;
  };
  // Space around a value is trimmed: " \n" leaves nothing and counts as empty, while " Bearer x
  // \n" works. The newline between a and b survives the trimming and would break the header in
  // two, so that value has to be refused.
  const auto blank = file("blank", " \n");
  const auto lines = file("lines", "a\nb\n");
  const auto good = file("good", " Bearer x \n");
  const auto missing = directory.path() / "missing";

  const struct {
    std::string url;
    std::vector<std::string> projects;
    std::vector<WebhookHeader> headers;
    // What the message says after the webhook's name; empty where the settings have to work.
    std::string problem;
  } cases[] = {
      {" HTTPS://hook/x ", {"team/app"}, {{"Authorization", good}}, ""},
      {"ftp://hook", {}, {},
       "has unsupported URL scheme 'ftp://hook'; only http:// and https:// are allowed"},
      {"http://hook", {"team"}, {},
       "has an invalid projects entry 'team'; expected 'workspace/project'"},
      {"http://hook", {"team/"}, {},
       "has an invalid projects entry 'team/'; expected 'workspace/project'"},
      {"http://hook", {"team/app/x"}, {},
       "has an invalid projects entry 'team/app/x'; expected 'workspace/project'"},
      {"http://hook", {}, {{"X Y", good}}, "has an invalid header name 'X Y'"},
      {"http://hook", {}, {{"x-memory-OP", good}}, "may not set the reserved header 'x-memory-OP'"},
      {"http://hook", {}, {{"X", missing}},
       "cannot read the value of header 'X' from " + missing.string() +
           ": No such file or directory"},
      {"http://hook", {}, {{"X", blank}}, "header 'X' value file " + blank.string() + " is empty"},
      {"http://hook", {}, {{"X", lines}},
       "header 'X' value in " + lines.string() + " is not a valid header value"},
  };
  for (const auto& test : cases) {
    WebhookConfig config = guard_at(test.url);
    config.projects = test.projects;
    config.headers = test.headers;
    try {
      const Webhook webhook(config, sanitizer);
      // Reached when the constructor took the settings, so it fails for each case that names a
      // problem. The good case cannot pass by throwing either: its message would have to end right
      // after the name.
      EXPECT_EQ(test.problem, "");
    } catch (const AdmissionError& error) {
      EXPECT_EQ(error.kind(), Kind::configuration);
      EXPECT_EQ(error.what(), "admission webhook 'guard' " + test.problem);
    }
  }
}

TEST(WebhookTest, HearsOnceOfWhatConcernsIt) {
  using enum Webhook::Turn;
  using enum FailurePolicy;
  struct Case {
    AdmissionContext context;
    bool blocking;
    FailurePolicy policy;
    Webhook::Turn turn;
  };
  // A blocking webhook that ignores failures is still asked before a page is written, as it may
  // change the page, but a message does not wait for it and it hears afterwards. The entry
  // "team/app" also covers an operation on the whole workspace "team", but not on "tea": names are
  // compared whole, not by their beginning. An operation without a workspace matches no entry.
  const Case cases[] = {
      {{.workspace = "team", .project = "app", .op = write_page}, true, reject, before},
      {{.workspace = "team", .project = "app", .op = write_page}, true, ignore, before},
      {{.workspace = "team", .project = "app", .op = write_page}, false, reject, after},
      {{.workspace = "team", .project = "app", .op = message_send}, true, reject, before},
      {{.workspace = "team", .project = "app", .op = message_send}, true, ignore, after},
      {{.workspace = "team", .project = "app", .op = message_send}, false, ignore, after},
      {{.workspace = "team", .project = "app", .op = purge_project}, true, reject, never},
      {{.workspace = "team", .project = "web", .op = write_page}, true, reject, never},
      {{.workspace = "team", .op = write_page}, true, reject, before},
      {{.workspace = "tea", .op = write_page}, true, reject, never},
      {{.op = write_page}, true, reject, never},
      {{.workspace = "team", .project = "app", .op = write_page, .skipped_webhooks = {"guard"}},
       true, reject, never},
  };
  for (const Case& test : cases) {
    WebhookConfig config = guard_at("http://hook");
    config.events = {write_page, message_send};
    config.projects = {"team/app"};
    config.blocking = test.blocking;
    config.failure_policy = test.policy;
    // The distance from the start of the array is the index of the case, which tells the rows
    // apart when one fails.
    EXPECT_EQ(Webhook(config, sanitizer).turn(test.context), test.turn) << &test - cases;
  }
}

TEST(WebhookTest, EveryOperationIsSentInOneForm) {
  const TestDirectory directory;
  files::replace(directory.path() / "token", "Bearer x\n");
  TestHttpServer server({http_answer("200 OK", ""), http_answer("200 OK", "")});
  WebhookConfig config = guard_at(server.url() + "/hook");
  config.headers = {{"Authorization", directory.path() / "token"}};
  const Webhook webhook(config, sanitizer);

  // "z" stands before "a" on purpose: the expected body below has them in the same order, so
  // members must go out as they came and not sorted. The null has to be sent too, not dropped.
  webhook.ask({{.path = "notes/a.md", .frontmatter = {{"z", 1}, {"a", nullptr}}, .body = "text"},
               {.workspace = "team", .op = write_page}});
  // Fills the optional fields of the context, which the first request leaves out of its JSON
  // altogether. The skipped webhooks are the exception: they steer this side and are not expected
  // in the body.
  webhook.ask({{},
               {.workspace = "team",
                .project = "app",
                .destination_workspace = "w2",
                .destination_project = "p2",
                .actor = {.agent = "a", .user = "u", .name = "n", .email = "e", .session_id = "s",
                          .issuer = "i", .sub = "b", .client = "c"},
                .op = message_send,
                .partial_failure = true,
                .message_id = "m1",
                .to_agent = AgentKind::claude_code,
                .from_workspace = "w3",
                .from_project = "p3",
                .skipped_webhooks = {"other"}}});

  // The whole request as it goes over the wire, so the order of headers counts as well. The token
  // file ends in a newline, which must not reach the Authorization line, and the length is that of
  // the body in bytes.
  const auto sent = [&](std::string_view op, const std::string& body) {
    return "POST /hook HTTP/1.1\r\nHost: " + server.address() +
           "\r\nAuthorization: Bearer x\r\nX-Memory-Op: " + std::string(op) +
           "\r\nContent-Type: application/json\r\nContent-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
  };
  EXPECT_THAT(
      server.requests(),
      testing::ElementsAre(
          sent("write_page",
               R"({"page":{"path":"notes/a.md","frontmatter":{"z":1,"a":null},"body":"text"},)"
               R"("ctx":{"workspace":"team","project":"","actor":{},"op":"write_page"}})"),
          sent("message_send",
               R"({"page":{"path":"","frontmatter":null,"body":""},)"
               R"("ctx":{"workspace":"team","project":"app","destination_workspace":"w2",)"
               R"("destination_project":"p2","actor":{"agent":"a","user":"u","name":"n","email":"e",)"
               R"("session_id":"s","issuer":"i","sub":"b","client":"c"},"op":"message_send",)"
               R"("partial_failure":true,"message_id":"m1","to_agent":"claude-code",)"
               R"("from_workspace":"w3","from_project":"p3"}})")));
}

// What is left of a page after the webhook was asked, or the refusal.
std::string outcome(const WebhookConfig& config) {
  AdmissionRequest request{{.path = "a.md", .frontmatter = {{"a", 1}}, .body = "old"},
                           {.op = write_page}};
  try {
    Webhook(config, sanitizer).ask_to_change(request);
    // Frontmatter, a space, then the body: an untouched page gives {"a":1} old, and one whose body
    // was emptied ends in the space.
    return json::write(request.page.frontmatter) + " " + request.page.body;
  } catch (const AdmissionError& error) {
    const std::string kind = error.kind() == Kind::refused ? "refused" : "unavailable";
    return kind + ": " + error.what();
  }
}

TEST(WebhookTest, AnswersChangeAPageRefuseItOrMeanNothing) {
  const std::string change = R"({"page":{"body":"new"}})";
  // One byte over the limit of 1048576. In the second case below, the 23 bytes of the change and
  // 1048577 - 24 = 1048553 spaces make exactly 1048576, which is still accepted; the change with
  // all the spaces behind it is not.
  const std::string too_long(1024 * 1024 + 1, ' ');
  const std::string unchanged = R"({"a":1} old)";
  const struct {
    std::vector<std::string> answers;
    std::string outcome;
  } cases[] = {
      {{http_answer("200 OK", change)}, R"({"a":1} new)"},
      {{http_answer("200 OK", change + too_long.substr(change.size() + 1))}, R"({"a":1} new)"},
      {{http_answer("201 Created", R"({"page":{"frontmatter":{"b":2},"body":null,"x":1}})")},
       R"({"b":2} old)"},
      {{http_answer("200 OK", R"({"page":{"body":""}})")}, R"({"a":1} )"},
      {{http_answer("200 OK", R"({"page":null})")}, unchanged},
      {{"HTTP/1.1 204 No Content\r\n\r\n"}, unchanged},
      {{"HTTP/1.1 307 Temporary Redirect\r\nLocation: /b\r\nContent-Length: 0\r\n\r\n",
        http_answer("200 OK", change)},
       R"({"a":1} new)"},
      // Rubbish.
      {{http_answer("200 OK", "")}, unchanged},
      {{http_answer("200 OK", "<html>")}, unchanged},
      {{http_answer("200 OK", R"({"page":{"frontmatter":{},"body":5}})")}, unchanged},
      {{http_answer("200 OK", R"({"page":{"body":"new","body":"new"}})")}, unchanged},
      {{http_answer("200 OK", change + too_long)}, unchanged},
      {{"HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\n" + change, ""}, unchanged},
      // Refusals.
      {{http_answer("403 Forbidden", "no \xFF")},
       "refused: admission webhook guard status 403 Forbidden: no \uFFFD"},
      {{http_answer("403 Forbidden", too_long)},
       "refused: admission webhook guard status 403 Forbidden: <response body exceeds 1048576 bytes>"},
      {{"HTTP/1.1 403 Forbidden\r\nContent-Length: 9\r\n\r\nabc", ""},
       "refused: admission webhook guard status 403 Forbidden: <failed to read response body: reading "
       "the answer: connection lost>"},
      {{http_answer("429 Too Many Requests", "later")},
       "unavailable: admission webhook guard status 429 Too Many Requests: later"},
      {{http_answer("500 Internal Server Error", "")},
       "unavailable: admission webhook guard status 500 Internal Server Error: "},
      {{}, "unavailable: admission webhook guard request failed: reading the answer: timed out"},
  };
  for (const auto& test : cases) {
    // Cut to 200 characters, since some answers are longer than a mebibyte.
    SCOPED_TRACE(test.answers.empty() ? "silence" : test.answers[0].substr(0, 200));
    // Only error texts hold these words, so they mark the rows whose outcome depends on the
    // policy.
    const bool refuses = test.outcome.find("admission webhook") != std::string::npos;
    // With FailurePolicy::ignore even a plain 403 lets the page through as it was. Changes and
    // rubbish must come out the same under both policies.
    for (const auto policy : {FailurePolicy::reject, FailurePolicy::ignore}) {
      TestHttpServer server(test.answers);
      WebhookConfig config = guard_at(server.url());
      config.failure_policy = policy;
      // The server stays silent here, so the test waits for the whole timeout, once for each
      // policy.
      if (test.answers.empty()) config.timeout_ms = 300;
      EXPECT_EQ(outcome(config),
                refuses && policy == FailurePolicy::ignore ? unchanged : test.outcome);
    }
  }
  // Needs no server: the constructor looks at the scheme and lets this URL pass, and the space in
  // the host is noticed when the request is made.
  EXPECT_EQ(outcome(guard_at("http://ho st")),
            "unavailable: admission webhook guard request failed: the URL cannot be parsed");
}

// Two different ways lead to a redaction. "open sesame" looks like nothing secret, and is hidden
// because it is the value of a configured header; the key was never configured, and the sanitizer
// knows it by its form.
TEST(WebhookTest, ARefusalShowsNoSecret) {
  const TestDirectory directory;
  files::replace(directory.path() / "token", "open sesame");
  const std::string api_key = "sk-" + std::string(20, 'x');
  TestHttpServer server({http_answer("401 Unauthorized", "X-Token: open sesame, " + api_key)});
  WebhookConfig config = guard_at(server.url());
  config.headers = {{"X-Token", directory.path() / "token"}};
  EXPECT_EQ(outcome(config),
            "refused: admission webhook guard status 401 Unauthorized: X-Token: [REDACTED], "
            "[REDACTED:api_key]");
}

}  // namespace
}  // namespace orvane
