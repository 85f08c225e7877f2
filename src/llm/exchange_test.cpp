/*
 * Feeds canned HTTP answers from a local test server to the real client and checks what comes
 * back. The helper `failure` makes one call and returns its LlmError, or nothing after a success,
 * so that most tests are tables of an answer and what it should become. They look at the class of
 * the failure, the wait that it asks for and what its text leaves out. Addresses are checked
 * without a server.
 */
#include "llm/exchange.h"

#include <gtest/gtest.h>

#include "base/test_http_server.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;

// What comes of the answer, or of silence.
std::optional<LlmError> failure(std::vector<std::string> answers,
                                const json::Value& question = nullptr) {
  // An empty list stands for silence, which has to run into the timeout, so 300 ms keep that case
  // short. With an answer, 30 s are ample and don't decide the result.
  const auto patience = answers.empty() ? 300ms : 30s;
  TestHttpServer server(std::move(answers));
  http::Client http;
  try {
    // json_of stands inside the `try` as well, so that a success whose body is no JSON counts as a
    // failure too.
    json_of(post_json(http, parsed_url(server.url()), {}, question, patience, {}));
    return std::nullopt;
  } catch (const LlmError& error) {
    return error;
  }
}

TEST(ExchangeTest, TellsWhetherAFailurePasses) {
  using enum FailureClass;
  const struct {
    const char* name;
    std::string answer;  // empty: hangs up
    const char* class_name;
    FailureClass failure_class;
  } cases[] = {
      {"hung up", "", "http", transient},
      {"cut in the middle", "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n{\"a\":", "http",
       transient},
      {"not HTTP", "hello?\r\n\r\n", "http", transient},
      {"a proxy's page", http_answer("200 OK", "<html>Sign in</html>", "text/html"), "serde",
       transient},
      {"overloaded", http_answer("529 Overloaded", "{}"), "provider", transient},
      {"no credit", http_answer("402 Payment Required", "{}"), "quota-exhausted", quota_exhausted},
      {"wrong key", http_answer("401 Unauthorized", "{}"), "provider", permanent},
  };
  for (const auto& c : cases) {
    const auto error = failure({c.answer, ""});
    ASSERT_TRUE(error) << c.name;
    EXPECT_EQ(error->class_name(), c.class_name) << c.name;
    EXPECT_EQ(error->failure_class(), c.failure_class) << c.name;
  }
  const auto silence = failure({});
  EXPECT_TRUE(silence->is_late());
  EXPECT_FALSE(silence->is_unreachable()) << "it may have heard the question, and be paid for it";
  EXPECT_FALSE(failure({http_answer("200 OK", "{}")}));
}

TEST(ExchangeTest, FindsOutHowLongToWait) {
  const auto answer = [](std::string header, std::string body = "{}") {
    return "HTTP/1.1 429 Too Many Requests\r\n" + header +
           "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  };
  const std::string details =
      R"({"error":{"details":[{"@type":"x"},{"@type":"type.googleapis.com/google.rpc.RetryInfo","retryDelay":"13.5s"}]}})";
  // The rows fix which source wins: 7 s from the header beat 13.5 s from the details, and 1500 ms
  // beat 12 s. A date in the header isn't used, so the details count. A negative wait gives none,
  // and a huge one is held to 366 days.
  const struct {
    std::string answer;
    std::optional<LlmError::Delay> expected;
  } cases[] = {
      {answer("Retry-After: 7\r\n", details), 7s},
      {answer("Retry-After: 12\r\nretry-after-ms: 1500\r\n"), 1500ms},
      {answer("Retry-After: Sat, 01 Mar 2025 12:00:00 GMT\r\n", details), 13500ms},
      {answer("", R"({"error":{"type":"usage_limit_reached","resets_in_seconds":3600}})"), 3600s},
      {answer("Retry-After: -1\r\n"), std::nullopt},
      {answer("Retry-After: 18446744073709551615\r\n"), std::chrono::hours(24 * 366)},
  };
  for (const auto& c : cases)
    EXPECT_EQ(failure({c.answer, ""})->retry_after(), c.expected) << c.answer;
}

TEST(ExchangeTest, RepeatsNeitherSecretsNorTheQuestion) {
  const std::string prompt =
      "Ana told the agent that the merger is going to be announced on Monday morning.";
  const std::string key = "sk-" + std::string(20, 'x');
  // The answer repeats the question in its JSON form and adds a key: both must go, while the words
  // before them stay.
  const auto error = failure(
      {http_answer("403 Forbidden", "Blocked: {\"prompt\":\"" + prompt + "\"} with " + key)},
      {{"prompt", prompt}});
  EXPECT_EQ(error->detail().find("merger"), std::string::npos) << error->detail();
  EXPECT_EQ(error->detail().find(key), std::string::npos) << error->detail();
  EXPECT_TRUE(error->detail().starts_with("Blocked: ")) << error->detail();

  const auto long_error = failure({http_answer("400 Bad Request", std::string(5000, 'x'))});
  EXPECT_EQ(long_error->detail(), std::string(1024, 'x') + "…");
}

TEST(ExchangeTest, TakesAddressesAsPeopleWriteThem) {
  // "v10" counts as a version but "version" doesn't, and a path that is already complete isn't
  // added twice.
  const std::pair<const char*, const char*> cases[] = {
      {"https://a.org", "https://a.org/v1/chat/completions"},
      {"https://a.org/v1/", "https://a.org/v1/chat/completions"},
      {"https://a.org/api/v10", "https://a.org/api/v10/chat/completions"},
      {"https://a.org/version", "https://a.org/version/v1/chat/completions"},
      {"https://a.org/v1/chat/completions/", "https://a.org/v1/chat/completions"},
  };
  for (const auto& [base, url] : cases) EXPECT_EQ(api_url(base, "chat/completions").text(), url);
  EXPECT_THROW(api_url("localhost:8080", "x"), LlmError);
}

}  // namespace
}  // namespace orvane::llm
