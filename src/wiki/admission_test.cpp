/*
 * Runs admission chains against small HTTP servers in the same process and compares the pages
 * these were sent, as JSON text. The tests cover changes passed from webhook to webhook, refusals,
 * observers, the limit on deliveries and the limit on webhooks. A server is given its answers in
 * advance, one for each request it is to get.
 */
#include "wiki/admission.h"

#include <gmock/gmock.h>

#include <thread>

#include "base/log.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"

namespace orvane {
namespace {

using enum AdmissionOp;
using testing::ElementsAre;
using testing::HasSubstr;

const Sanitizer sanitizer;

// Listens to three operations and rejects on failure; unless told otherwise it is blocking, so it
// is asked before a page is written.
WebhookConfig webhook(std::string name, const std::string& url, bool blocking = true) {
  return {.name = std::move(name),
          .url = url,
          .failure_policy = FailurePolicy::reject,
          .events = {write_page, delete_page, message_send},
          .blocking = blocking};
}

// The pages that a server was sent.
std::vector<std::string> pages_at(const TestHttpServer& server) {
  std::vector<std::string> pages;
  for (const std::string& request : server.requests()) {
    // The text begins with the blank line after the HTTP headers, which the JSON parser skips as
    // white space.
    const json::Value body = json::parse(request.substr(request.find("\r\n\r\n")));
    pages.push_back(json::write(*json::find(body, "page")));
  }
  return pages;
}

TEST(AdmissionTest, EachWebhookSeesWhatTheEarlierOnesChanged) {
  // Has the form that the sanitizer replaces by "[REDACTED:api_key]".
  const std::string key = "sk-" + std::string(20, 'x');
  const auto change = [](const json::Value& page) {
    return http_answer("200 OK", json::write({{"page", page}}));
  };
  // Answers with a frontmatter that is no object and a body that is a key: the second webhook must
  // get {} and the redacted body.
  TestHttpServer first({change({{"frontmatter", "none"}, {"body", key}})});
  // Changes the frontmatter alone, so the body that comes out at the end is still the one from the
  // first webhook.
  TestHttpServer second({change({{"frontmatter", {{"b", key}}}})});
  TestHttpServer observer({});
  const AdmissionChain chain({webhook("first", first.url()), webhook("second", second.url()),
                              webhook("observer", observer.url(), false)},
                             sanitizer);

  const AdmissionPage page = chain.admit_page(
      {.op = write_page}, {.path = "a.md", .frontmatter = {{"summary", key}}, .body = "old"});
  EXPECT_EQ(json::write(page.frontmatter), R"({"b":"[REDACTED:api_key]"})");
  EXPECT_EQ(page.body, "[REDACTED:api_key]");
  EXPECT_THAT(
      pages_at(first),
      ElementsAre(R"({"path":"a.md","frontmatter":{"summary":"[REDACTED:api_key]"},"body":"old"})"));
  EXPECT_THAT(pages_at(second),
              ElementsAre(R"({"path":"a.md","frontmatter":{},"body":"[REDACTED:api_key]"})"));
  EXPECT_THAT(pages_at(observer), ElementsAre());
}

TEST(AdmissionTest, ARefusalIsTheLastWord) {
  const std::string no = http_answer("403 Forbidden", "no");
  // One refusal for admit_page and one for admit; the second webhook must hear of neither.
  TestHttpServer first({no, no});
  TestHttpServer second({});
  const AdmissionChain chain({webhook("first", first.url()), webhook("second", second.url())},
                             sanitizer);
  EXPECT_THROW(chain.admit_page({.op = write_page}, {}), AdmissionError);
  EXPECT_THROW(chain.admit({.op = delete_page}, "a.md"), AdmissionError);
  // Both ways send an object as frontmatter: admit_page turns the null of an empty page into one,
  // admit starts with one.
  EXPECT_THAT(pages_at(first), ElementsAre(R"({"path":"","frontmatter":{},"body":""})",
                                           R"({"path":"a.md","frontmatter":{},"body":""})"));
  EXPECT_THAT(pages_at(second), ElementsAre());
}

TEST(AdmissionTest, ObserversAreToldAfterwards) {
  // The first answer is a failure, which must neither reach the caller of notify nor keep the next
  // delivery from going out.
  TestHttpServer server({http_answer("500 Internal Server Error", ""), http_answer("200 OK", "")});
  AdmissionChain chain({webhook("guard", server.url()), webhook("observer", server.url(), false)},
                       sanitizer);
  const auto wait_for = [&](std::size_t requests) {
    while (server.requests().size() < requests) std::this_thread::yield();
  };
  chain.notify({.op = delete_page}, {.path = "a.md"});
  // Each delivery has its own thread, so without this wait the two requests could arrive in either
  // order.
  wait_for(1);
  chain.notify({.op = message_send});
  wait_for(2);
  // The deleted page keeps its null frontmatter, while that of the message was made an object.
  EXPECT_THAT(pages_at(server), ElementsAre(R"({"path":"a.md","frontmatter":null,"body":""})",
                                            R"({"path":"","frontmatter":{},"body":""})"));
}

TEST(AdmissionTest, DeliveriesThatHangAreLimitedAndEndWithTheChain) {
  const TestDirectory directory;
  const TestListener silent;
  WebhookConfig config = webhook("slow", "http://" + silent.address());
  config.failure_policy = FailurePolicy::ignore;
  // Longer than the 20 seconds allowed below, so the test passes only if the end of the chain cuts
  // the deliveries short.
  config.timeout_ms = 30'000;

  testing::internal::CaptureStderr();
  log::start({.directory = directory.path(), .level = "error"}, {{"NO_COLOR", "1"}});
  const auto begin = std::chrono::steady_clock::now();
  {
    AdmissionChain chain({config}, sanitizer);
    // 256 deliveries fit, and the 257th is dropped with an error, not a warning, because the
    // webhook is configured blocking.
    for (int i = 0; i < 257; ++i) chain.notify({.op = message_send});
  }
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(20));
  log::stop();
  const std::string errors = testing::internal::GetCapturedStderr();
  EXPECT_THAT(errors, HasSubstr("admission async queue saturated; dropping a webhook configured "
                                "blocking"));
  // One line means that exactly one delivery was dropped.
  EXPECT_EQ(std::ranges::count(errors, '\n'), 1) << errors;
}

TEST(AdmissionTest, SixteenWebhooksAreTheMost) {
  // All have the same name, which the chain accepts: only their number counts.
  const std::vector<WebhookConfig> most(16, webhook("a", "http://hook"));
  EXPECT_NO_THROW(AdmissionChain(most, sanitizer));
  std::vector<WebhookConfig> more = most;
  more.push_back(most[0]);
  try {
    AdmissionChain(more, sanitizer);
    // Records the failure and returns without throwing, so the handler below doesn't see it.
    FAIL();
  } catch (const AdmissionError& error) {
    EXPECT_STREQ(error.what(), "admission chain capped at 16 webhooks, got 17");
  }
}

}  // namespace
}  // namespace orvane
