/*
 * Checks both ways of following redirects against local servers that give prepared answers and
 * keep the requests they got. The first test covers success, too many redirects and a foreign
 * origin. The second compares what two servers saw during one download.
 */
#include "base/http_redirects.h"

#include <gmock/gmock.h>

#include "base/test_http_server.h"

namespace orvane::http {
namespace {

using namespace std::chrono_literals;

Url url_of(const std::string& text) {
  return Url::parse(text).value();
}

std::string redirect_to(const std::string& location) {
  return "HTTP/1.1 307 Temporary Redirect\r\nLocation: " + location + "\r\nContent-Length: 0\r\n\r\n";
}

TEST(HttpRedirectsTest, ARequestStaysWithinItsOrigin) {
  // The relative "b?q=1" is resolved against /x/a and becomes /x/b?q=1. Eleven redirects are one
  // more than is followed. The last case must fail before anything is sent to the new address.
  const struct {
    std::vector<std::string> answers;
    std::string outcome;
  } cases[] = {
      {{redirect_to("b?q=1"), http_answer("200 OK", "here")}, "here"},
      {std::vector(11, redirect_to("/a")), "too many redirects"},
      {{redirect_to("https://127.0.0.1/a")},
       "refused a redirect to another origin (https://127.0.0.1); set the endpoint to its final URL"},
  };
  for (const auto& test : cases) {
    TestHttpServer server(test.answers);
    Client client;
    std::string outcome;
    try {
      outcome = send_within_origin(client, {.url = url_of(server.url() + "/x/a"),
                                            .method = "POST",
                                            .body = "hello",
                                            .timeout = 10s})
                    .body;
    } catch (const ClientError& error) {
      // The body or the error text lands in the same variable, so one comparison serves good and
      // bad cases.
      outcome = error.what();
    }
    EXPECT_EQ(outcome, test.outcome);
    const std::vector<std::string> requests = server.requests();
    // As many requests as answers shows that nothing was sent after a refusal.
    EXPECT_EQ(requests.size(), test.answers.size());
    if (outcome == "here") {
      EXPECT_THAT(requests[1], testing::StartsWith("POST /x/b?q=1 HTTP/1.1\r\n"));
      EXPECT_THAT(requests[1], testing::EndsWith("\r\n\r\nhello"));
    }
  }
}

TEST(HttpRedirectsTest, ADownloadTakesNoKeysToOtherHosts) {
  // The storage server has to exist first, because the other server's second answer contains its
  // URL.
  TestHttpServer storage({redirect_to("/file"), http_answer("200 OK", "content")});
  TestHttpServer server({redirect_to("/there"), redirect_to(storage.url() + "/x?signed=1")});
  Client::Request request{.url = url_of("http://ana:secret@" + server.address())};
  request.headers.add("X-Api-Key", "secret");
  request.headers.add("Accept", "text/plain");
  std::string received;
  Client client;
  download(client, request, [&](const auto&, std::string_view piece) { received += piece; });
  EXPECT_EQ(received, "content");

  // Both requests to the first server carry the key, since "/there" is still the same origin.
  EXPECT_THAT(server.requests(), testing::Each(testing::HasSubstr("X-Api-Key: secret")));
  const std::string rest = " HTTP/1.1\r\nHost: " + storage.address() + "\r\nAccept: text/plain\r\n\r\n";
  // Whole requests are compared, so any further header would fail the test, including one made
  // from the credentials in the first URL.
  EXPECT_THAT(storage.requests(), testing::ElementsAre("GET /x?signed=1" + rest, "GET /file" + rest));
}

}  // namespace
}  // namespace orvane::http
