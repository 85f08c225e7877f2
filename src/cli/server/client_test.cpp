/*
 * Checks how a server's address is read, what a ServerClient puts on the wire, and how its
 * failures are told and sorted. Most tests give a TestHttpServer the raw answers to hand out,
 * build a target from its URL and compare requests or exception texts with literals. Failures of
 * requests go through `failure_of`, which turns an exception into its chain of texts and the
 * questions it answers with yes. Wording, header order and classification are therefore pinned
 * here, and a change to one of them in the client needs a change to its literal.
 */
#include "cli/server/client.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/error.h"
#include "base/test_http_server.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;

// One required field is enough to tell a fitting answer from an unfitting one: `{}` must fail for
// want of `title`, while fields that are not declared are passed over.
struct Page {
  std::string title;
  static const record::Table& table() {
    static const auto table =
        record::Table::of<Page>("Page", {record::required<&Page::title>("title")});
    return table;
  }
};

const Localizer english(Language::english);

TEST(ServerTargetTest, ComesFromTheUrlAndTheBasePath) {
  struct Case {
    const char* url;
    const char* base_path;
    const char* origin;
    const char* target_path;
    const char* shown;
  };
  const Case cases[] = {
      {"", "", "http://127.0.0.1:49374", "", "http://127.0.0.1:49374"},
      {"http://h:1///", "memory/", "http://h:1", "/memory", "http://h:1/memory"},
      {"http://ana:secret@h/base/", "memory", "http://ana:secret@h", "/base", "http://h/base"},
      {"http://mcp/", "", "http://mcp", "", "http://mcp"},
      {"http://h:1/base/mcp/", "", "http://h:1", "/base", "http://h:1/base"},
      {"127.0.0.1:49374", "", "127.0.0.1:49374", "", "<invalid-server-url>"},
  };
  for (const Case& c : cases) {
    const ServerTarget target = build_server_target(c.url, "", false, c.base_path);
    EXPECT_EQ(target.origin, c.origin);
    EXPECT_EQ(target.base_path, c.target_path) << c.url;
    EXPECT_EQ(display_server_url(target), c.shown);
  }
}

TEST(ServerClientTest, SendsAndReadsDeclaredRecords) {
  // Page does not declare `new`, which must not disturb the reading; 201 has to count as a success
  // just like 200.
  TestHttpServer server({http_answer("200 OK", R"({"title":"One","new":1})"),
                         http_answer("201 Created", R"({"title":"Two"})")});
  ServerClient client(build_server_target(server.url() + "/memory/", "t0ken", true), english);
  // The `&` has to be escaped, or the server would take `c` for a second pair; the space becomes
  // `+`.
  EXPECT_EQ(client.get_json<Page>("/page", {{"q", "a b&c"}}).title, "One");
  EXPECT_EQ(client.post_json<Page>("/page", Page{"Two"}).title, "Two");
  const std::string host = "Host: " + server.address() + "\r\n";
  const std::string headers = "x-orvane-client: cli\r\nAuthorization: Bearer t0ken\r\n";
  // Whole requests are compared, so the order of the headers counts too. The GET carries no
  // content headers; the body of the POST, {"title":"Two"}, is 15 bytes long.
  EXPECT_THAT(server.requests(),
              ElementsAre("GET /memory/page?q=a+b%26c HTTP/1.1\r\n" + host + headers + "\r\n",
                          "POST /memory/page HTTP/1.1\r\n" + host + headers +
                              "Content-Type: application/json\r\nContent-Length: 15\r\n\r\n"
                              R"({"title":"Two"})"));
}

// What `get_json` failed with: its texts, and which questions it answers with yes.
struct Failure {
  std::vector<std::string> texts;
  // Words in the order of the checks in `failure_of`, each followed by a space. Expected strings
  // need the same order and the last space as well.
  std::string questions;
};

Failure failure_of(const ServerTarget& target,
                   std::optional<std::chrono::milliseconds> timeout = {}) {
  ServerClient client(target, english, timeout);
  try {
    // The expected texts say "GET /page" without "?q=1": the query must stay out of the messages.
    client.get_json<Page>("/page", {{"q", "1"}});
  } catch (const std::exception& error) {
    std::string questions;
    if (server_rejected(error)) questions += "rejected ";
    if (server_unreachable(error)) questions += "unreachable ";
    if (server_transport_failed(error)) questions += "transport ";
    if (is_unknown_route(error)) questions += "unknown-route ";
    if (is_json_not_found(error)) questions += "not-found ";
    if (is_unknown_project(error)) questions += "unknown-project ";
    if (is_ambiguous_scope(error)) questions += "ambiguous ";
    return {error_chain(error), questions};
  }
  return {};
}

TEST(ServerClientTest, AnswersThatAreNoSuccessAreTold) {
  const std::string unexpected =
      "expected a JSON response matching this command; the server returned an incompatible "
      "response";
  struct Case {
    std::string answer;
    std::vector<std::string> texts;  // "<url>" stands for the server's
    std::string questions;
  };
  // A 404 with a JSON error comes from the route itself, a blank one from a server without that
  // route. The first case is a success by its status, so its unfitting body answers no question
  // with yes. Hints depend on the body too: of the two 403 cases only the one about an admin
  // operation gets one. The escape byte must come out as `?`, or a server could steer the
  // terminal. Rubbish is a transport failure but not "unreachable", since something did answer.
  const Case cases[] = {
      {http_answer("200 OK", "{}"),
       {unexpected, "parsing JSON body from GET <url>/page", "missing field `title`"},
       ""},
      {http_answer("404 Not Found", R"({"error":"no such page"})"),
       {"GET /page: server returned 404 Not Found: no such page"},
       "rejected not-found "},
      {http_answer("404 Not Found", R"({"error":"workspace 'x' not found"})"),
       {"GET /page: server returned 404 Not Found: workspace 'x' not found"},
       "rejected not-found unknown-project "},
      {http_answer("401 Unauthorized", ""),
       {english.text("cli-refused-nobody"), "GET /page: server returned 401 Unauthorized"},
       "rejected "},
      {http_answer("401 Unauthorized", "user management requires authentication"),
       {english.text("cli-http-open-server"),
        "GET /page: server returned 401 Unauthorized: user management requires authentication"},
       "rejected "},
      {http_answer("403 Forbidden", "forbidden host"),
       {"GET /page: server returned 403 Forbidden: forbidden host"},
       "rejected "},
      {http_answer("403 Forbidden", R"({"error":"admin operation is for root"})"),
       {english.text("cli-http-operators-only"),
        "GET /page: server returned 403 Forbidden: admin operation is for root"},
       "rejected "},
      {http_answer("404 Not Found", " \n"),
       {english.text("cli-http-other-version", {{"server", "<url>"}}), "GET /page: server returned 404 Not Found"},
       "rejected unknown-route "},
      {http_answer("400 Bad Request", "project is ambiguous"),
       {"GET /page: server returned 400 Bad Request: project is ambiguous"},
       "rejected ambiguous "},
      {http_answer("599 Odd", "\x1b[31mred"),
       {"GET /page: server returned 599 <unknown status code>: ?[31mred"},
       "rejected "},
      {http_answer("302 Found", ""), {"GET /page: server returned 302 Found"}, "rejected "},
      {"rubbish\r\n\r\n",
       {"HTTP request to <url>/page failed", "reading the answer: bad version"},
       "transport "},
  };
  for (const Case& c : cases) {
    TestHttpServer server({c.answer});
    const Failure failure = failure_of(build_server_target(server.url(), "", false));
    std::vector<std::string> expected = c.texts;
    // Each case has a server of its own, whose address is known only once it runs.
    for (std::string& text : expected) text = text::replace_all(text, "<url>", server.url());
    EXPECT_EQ(failure.texts, expected);
    EXPECT_EQ(failure.questions, c.questions) << c.answer;
  }
}

TEST(ServerClientTest, AServerThatDoesNotAnswerIsToldWithAHint) {
  // The listener ends with the inner block, which leaves an address where nothing listens any
  // more.
  std::string address;
  { address = TestListener().address(); }
  const Failure chosen = failure_of(build_server_target("http://ana:secret@" + address, "", true));
  // The target has a user name and password, and neither may appear in the text. That the target
  // was built as configured picks the wording "is set to".
  EXPECT_EQ(chosen.texts.front(),
            "could not reach http://" + address + "/page.\nORVANE_SERVER_URL is set to http://" +
                address +
                "/ but nothing answered (refused or timed out). Check the server is running, "
                "the port is reachable from this host, and (if remote) any firewall + bearer-token "
                "config matches.");
  EXPECT_EQ(chosen.questions, "unreachable transport ");

  TestHttpServer silent({});
  // Here the connection is there but no answer comes within 50 ms. That counts as unreachable just
  // like a refused connection, and the target that nobody chose gets the other wording.
  const Failure usual =
      failure_of(build_server_target(silent.url(), "", false), std::chrono::milliseconds(50));
  EXPECT_THAT(usual.texts.front(),
              testing::HasSubstr("\nORVANE_SERVER_URL is NOT set; the CLI defaulted"));
  EXPECT_EQ(usual.questions, "unreachable transport ");
}

TEST(ServerClientTest, AllRequestsTogetherEndInTime) {
  const auto begin = std::chrono::steady_clock::now();
  TestHttpServer silent({});
  ServerClient client(build_server_target(silent.url(), "", true), english);
  client.end_at(begin + std::chrono::milliseconds(50));
  // The first request uses up the 50 ms; the later ones start after the end and must fail too, not
  // get a fresh timeout.
  for (int i = 0; i < 3; ++i) EXPECT_ANY_THROW(client.request("GET", "/page"));
  EXPECT_LT(std::chrono::steady_clock::now() - begin,
            std::chrono::seconds(20));  // one alone may take 30
}

TEST(ServerClientTest, HealthIsAskedForMoreOrLessStrictly) {
  struct Case {
    std::string answer;
    std::string document_failure;
    bool is_healthy;
  };
  // `check_health` looks at the status alone, so an HTML page with 200 passes it. The document
  // check also wants the JSON content type, at most 1024 bytes (1025 spaces are one too many) and
  // the status "ok". A redirect fails both, as it is not followed.
  const Case cases[] = {
      {http_answer("200 OK", R"({"status":"ok"})", "application/json; charset=utf-8"), "", true},
      {http_answer("302 Found", ""), "HTTP 302 redirect, which orvane does not follow", false},
      {http_answer("404 Not Found", ""), "HTTP 404", false},
      {http_answer("200 OK", "hello", "text/html"), "expected Content-Type application/json", true},
      {http_answer("200 OK", std::string(1025, ' ')), "health response exceeds 1024 bytes", true},
      {http_answer("200 OK", "hello"), "expected JSON with status \"ok\"", true},
  };
  for (const Case& c : cases) {
    // Each of the three checks sends a request of its own and uses up one answer.
    TestHttpServer server({c.answer, c.answer, c.answer});
    ServerClient client(build_server_target(server.url(), "", false), english);
    // An empty string means that nothing was thrown.
    const auto failure = [](auto check) -> std::string {
      try {
        check();
        return "";
      } catch (const std::exception& error) {
        return error.what();
      }
    };
    EXPECT_EQ(failure([&] { client.check_health_document(); }), c.document_failure);
    EXPECT_EQ(failure([&] { client.check_health(); }).empty(), c.is_healthy) << c.answer;
    // Even the 302 and the 404 will do here: they prove that something answers.
    EXPECT_EQ(failure([&] { client.check_answers(); }), "");
  }
}

}  // namespace
}  // namespace orvane::cli
