/*
 * Runs a real server on the loopback address and talks to it through the client, or through bare
 * sockets where a request must stay incomplete. The address is bound on construction, but nothing
 * is answered until a filled router is moved into `start`. Handlers run on the server's worker
 * threads, so the tests use promises to know how far a request has come before they drain the
 * server or hang up.
 */
#include "base/http_server.h"

#include <future>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/event_stream.h"
#include "base/http_client.h"
#include "base/test_directory.h"

namespace orvane::http {
namespace {

using namespace std::chrono_literals;

struct ServerTest : testing::Test {
  // With port 0 the system picks a free one, which `address()` then reports.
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
    // CR and LF each arrive as a space, so a value can't start a header of its own.
    response.headers.add("x-seen", request.peer + "\r\nset-cookie: stolen");
    return response;
  });
  router.get("/broken", [](const Request&) -> Response { throw std::runtime_error("no disk"); });
  // A body of exactly the limit passes; one byte more gets 413.
  router.limit_body(100'000);
  server.start(std::move(router));

  const std::string body(100'000, 'x');
  const auto echo = ask("POST", "/echo?a=%20", body);
  EXPECT_EQ(echo.status, 201);
  EXPECT_EQ(echo.body, "a=%20|" + body);
  EXPECT_EQ(echo.headers.find("x-seen"), "127.0.0.1  set-cookie: stolen");
  EXPECT_EQ(ask("POST", "/echo", body + "x").status, 413);
  // After refusing, the server shuts down only its sending side and reads on for up to five
  // seconds. Closing at once could reset the connection and lose the answer while the client still
  // sends.
  EXPECT_EQ(ask("POST", "/echo", std::string(20'000'000, 'x')).status, 413) << "also to slow readers";

  // The exception's own text goes to the log; the caller gets only the general message.
  const auto broken = ask("GET", "/broken");
  EXPECT_EQ(broken.status, 500);
  EXPECT_EQ(broken.body, R"({"error":"internal error"})");
  const auto head = ask("HEAD", "/broken");
  EXPECT_EQ(head.status, 500);
  EXPECT_EQ(head.body, "");
  EXPECT_EQ(ask("GET", "/nowhere").status, 404);
}

TEST_F(ServerTest, ReadsABodyFromAFileWhileItIsSent) {
  const TestDirectory directory;
  const auto path = directory.path() / "backup";
  // Longer than the 1 MiB sent at once, so the file is read in three pieces, from offsets 0,
  // 1048576 and 2097152. Each line holds its own offset, so a piece repeated or out of place would
  // show.
  std::string content;
  while (content.size() < 3'000'000) content += std::to_string(content.size()) + "\n";
  files::replace(path, content);
  Router router;
  router.get("/backup", [&](const Request&) {
    Response response;
    response.file = std::make_shared<files::SharedFile>(*files::SharedFile::open(path));
    return response;
  });
  server.start(std::move(router));

  EXPECT_EQ(ask("GET", "/backup").body, content);
  const auto head = ask("HEAD", "/backup");
  EXPECT_EQ(head.headers.find("content-length"), std::to_string(content.size()));
  EXPECT_EQ(head.body, "");
}

TEST(ServerAddressTest, SaysWhyItCannotBeBound) {
  // The first three fail while the address is split, the fourth at the lookup and the last at the
  // bind, because that address is reserved for documentation and belongs to no local interface.
  const std::pair<const char*, const char*> cases[] = {
      {"127.0.0.1", "host:port"},   {"127.0.0.1:99999", "up to 65535"},
      {"127.0.0.1:80x", "host:port"}, {"nowhere.invalid:0", "looking up nowhere.invalid: "},
      {"203.0.113.1:0", "Cannot assign requested address"},
  };
  for (const auto& [bind, reason] : cases) {
    try {
      Server server({.bind = bind});
      ADD_FAILURE() << bind;
    } catch (const std::exception& error) {
      EXPECT_THAT(error.what(), testing::HasSubstr(reason));
    }
  }
}

TEST(ServerCrowdTest, GivesUpThoseWhoStopInTheMiddleOfARequest) {
  Server server({.bind = "127.0.0.1:0", .most_connections = 4});
  Router router;
  router.get("/", [](const Request&) { return Response::text("here"); });
  server.start(std::move(router));
  sockaddr_in address{.sin_family = AF_INET};
  const std::string bound = server.address();
  address.sin_port = htons(static_cast<std::uint16_t>(std::stoi(bound.substr(bound.find(':') + 1))));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  // Three times as many as the server takes. The rest connect all the same, since the kernel
  // completes connections before they are accepted.
  std::vector<int> halves(12);
  for (int& half : halves) {
    half = ::socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(::connect(half, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(::send(half, "POST / HTTP/1.1\r\nHo", 20, 0), 20);
  }
  const auto begin = std::chrono::steady_clock::now();
  // This caller queues behind the twelve. A crowded server closes connections silent for over a
  // second, four at a time, so its turn comes after about three seconds.
  EXPECT_EQ(Client().send({.url = *Url::parse("http://" + bound + "/")}).body, "here");
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 20s) << "they may be silent for a minute";
  for (const int half : halves) ::close(half);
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
  // Without this wait the drain could come before the request and find no connection to wait for.
  begun.get_future().wait();

  // The handler is still held, so the grace runs out. Draining again only waits anew for the same
  // connection.
  EXPECT_FALSE(server.drain(1ms));
  may_end.set_value();
  EXPECT_TRUE(server.drain(10s));
  EXPECT_EQ(answer.get().body, "done");
  EXPECT_THROW(ask("GET", "/slow"), ClientError);
}

TEST_F(ServerTest, TellsHandlersWhenTheirCallerHasGone) {
  std::promise<void> begun, stopped;
  Router router;
  router.get("/slow", [&](const Request& request) {
    // Runs on the network thread that notices the hang-up, or right here if that has happened
    // already.
    const std::stop_callback callback(request.gone, [&] { stopped.set_value(); });
    begun.set_value();
    stopped.get_future().wait();
    return Response();
  });
  server.start(std::move(router));

  std::stop_source caller;
  auto answer = std::async(std::launch::async, [&] {
    client.send(
        {.url = *Url::parse("http://" + server.address() + "/slow"), .stop = caller.get_token()});
  });
  begun.get_future().wait();
  caller.request_stop();
  EXPECT_THROW(answer.get(), ClientError);
  // The connection counts until its handler returns, so this succeeds only if the stop reached the
  // handler.
  EXPECT_TRUE(server.drain(10s)) << "the handler was not told";
}

struct EventStreamTest : ServerTest {
  std::shared_ptr<EventStream> events = std::make_shared<EventStream>();
  std::promise<void> closed;
  // Declared after `closed`, which its callback uses, and so destroyed before it.
  std::stop_callback<std::function<void()>> on_close{events->closed(),
                                                     [this] { closed.set_value(); }};

  EventStreamTest() {
    Router router;
    router.get("/events", [this](const Request&) {
      Response response;
      response.events = events;
      return response;
    });
    server.start(std::move(router));
  }
  Url url() const { return *Url::parse("http://" + server.address() + "/events"); }
  // Collects what comes until it holds `last`, and then hangs up.
  std::string read_until(std::string_view last) {
    std::string text;
    std::stop_source enough;
    try {
      client.send({.url = url(), .stop = enough.get_token()},
                  [&](const Client::Response&, std::string_view piece) {
                    text += piece;
                    // Searches all the text so far, as `last` may be split between two pieces. The
                    // stop makes `send` throw, which is the expected way out here.
                    if (text.find(last) != text.npos) enough.request_stop();
                  });
    } catch (const ClientError&) {
    }
    return text;
  }
};

TEST_F(EventStreamTest, SendsFromAnyThreadUntilTheCallerGoes) {
  // Nobody is connected yet: the stream keeps the event for the caller to come.
  events->send("early");
  std::jthread sender([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) events->send("two\nlines");
  });
  EXPECT_THAT(read_until("lines"),
              testing::StartsWith("data: early\n\ndata: two\ndata: lines\n\n"));
  // The sender is still running here, so it is the caller's hang-up that closes the stream.
  EXPECT_EQ(closed.get_future().wait_for(10s), std::future_status::ready);
}

TEST_F(EventStreamTest, EndsWhenItIsToldTo) {
  events->send("last");
  events->end();
  events->send("too late");
  // "never" doesn't occur, so this returns only because the server ends the response.
  EXPECT_EQ(read_until("never"), "data: last\n\n");
}

TEST_F(EventStreamTest, EndsWithTheServer) {
  events->send("hello");
  std::promise<void> connected;
  auto reader = std::async(std::launch::async, [&] {
    client.send({.url = url()},
                [&](const Client::Response&, std::string_view) { connected.set_value(); });
  });
  // A drain before the caller is connected would turn it away instead of ending its stream.
  connected.get_future().wait();
  EXPECT_TRUE(server.drain(10s));
  // No waiting needed: the stream is closed before its connection is removed, which is what the
  // drain waited for.
  EXPECT_EQ(closed.get_future().wait_for(0s), std::future_status::ready);
}

}  // namespace
}  // namespace orvane::http
