#include "base/http_server.h"

#include <gmock/gmock.h>

#include <future>

#include "base/http_client.h"

namespace orvane::http {
namespace {

using namespace std::chrono_literals;

struct ServerTest : testing::Test {
  Server server{{.bind = "127.0.0.1:0"}};
  Client client;

  Client::Response ask(std::string method, const std::string& path, std::string body = {}) {
    return client.send({.url = *Url::parse("http://" + server.address() + path),
                        .method = std::move(method),
                        .body = std::move(body)});
  }
};

TEST_F(ServerTest, PassesRequestsToHandlersAndTheirAnswersBack) {
  Router router;
  router.post("/echo", [](const Request& request) {
    Response response = Response::text(request.query + "|" + request.body, 201);
    response.headers.add("x-seen", request.peer + "\r\nset-cookie: stolen");
    return response;
  });
  router.get("/broken", [](const Request&) -> Response { throw std::runtime_error("no disk"); });
  router.limit_body(100'000);
  server.start(std::move(router));

  const std::string body(100'000, 'x');
  const auto echo = ask("POST", "/echo?a=%20", body);
  EXPECT_EQ(echo.status, 201);
  EXPECT_EQ(echo.body, "a=%20|" + body);
  EXPECT_EQ(echo.headers.find("x-seen"), "127.0.0.1  set-cookie: stolen");
  EXPECT_EQ(ask("POST", "/echo", body + "x").status, 413);

  const auto broken = ask("GET", "/broken");
  EXPECT_EQ(broken.status, 500);
  EXPECT_EQ(broken.body, R"({"error":"internal error"})");
  const auto head = ask("HEAD", "/broken");
  EXPECT_EQ(head.status, 500);
  EXPECT_EQ(head.body, "");
  EXPECT_EQ(ask("GET", "/nowhere").status, 404);
}

TEST_F(ServerTest, LetsRunningRequestsEnd) {
  std::promise<void> begun, may_end;
  Router router;
  router.get("/slow", [&](const Request&) {
    begun.set_value();
    may_end.get_future().wait();
    return Response::text("done");
  });
  server.start(std::move(router));
  auto answer = std::async(std::launch::async, [&] { return ask("GET", "/slow"); });
  begun.get_future().wait();

  EXPECT_FALSE(server.drain(1ms));
  may_end.set_value();
  EXPECT_TRUE(server.drain(10s));
  EXPECT_EQ(answer.get().body, "done");
  EXPECT_THROW(ask("GET", "/slow"), ClientError);
}

}  // namespace
}  // namespace orvane::http
