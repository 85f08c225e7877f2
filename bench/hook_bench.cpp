// Events of agents through the routes, from clients with a session of their own each.
#include <benchmark/benchmark.h>

#include "base/http_client.h"
#include "base/http_server.h"
#include "hooks/ingest.h"
#include "mcp/test_server.h"

namespace orvane::hooks {
namespace {

// The order of the members matters: ingest is built from ends and deliveries, and listener comes
// last so that it is destroyed first, while what its routes use still exists.
struct Served : mcp::TestServer {
  SessionEnds ends{wiki, admission, config};
  Deliveries deliveries;
  Ingest ingest{{store, config, auth, active_projects, sanitizer, wiki, ends, deliveries}};
  // Port 0 lets the system choose a free one; address() then tells which.
  http::Server listener{{.bind = "127.0.0.1:0"}};

  Served() { listener.start(protect(routes(ingest), auth)); }
};

http::Client::Request post(std::string_view path, std::string body) {
  // Made by the first call and shared by all threads and benchmarks after that. C++ lets one
  // thread build it while the others wait.
  static Served served;
  http::Headers headers;
  headers.add("content-type", "application/json");
  return {.url = *Url::parse(fmt::format("http://{}{}", served.listener.address(), path)),
          .method = "POST",
          .headers = std::move(headers),
          .body = std::move(body)};
}

// The session id is new with every call, so whoever wants several events of one session has to
// copy the object.
json::Object tool_event() {
  return {{"session_id", Uuid::generate().text()},
          {"cwd", "/srv/api"},
          {"tool_name", "Bash"},
          {"tool_use_id", "toolu_1"},
          {"tool_input", {{"command", "ls"}}},
          {"tool_response", {{"stdout", std::string(500, 'x')}, {"stderr", ""}}}};
}

// The request is the same in every iteration, with one session for a thread. The client belongs to
// the thread too. events says how many a request carries, so that the rate counts events and not
// requests.
void send(benchmark::State& state, const http::Client::Request& request, int events) {
  http::Client client;
  for (auto _ : state)
    if (!client.send(request).is_success()) state.SkipWithError("an event was not taken");
  state.SetItemsProcessed(state.iterations() * events);
}

constexpr std::string_view url = "/hook?event=PostToolUse&agent=claude-code";
constexpr std::string_view end_url = "/hook?event=SessionEnd&agent=claude-code";

void hook(benchmark::State& state) {
  send(state, post(url, json::write(tool_event())), 1);
}
BENCHMARK(hook)->Threads(1)->Threads(8)->Threads(64)->UseRealTime();

// Of a session with ten calls.
void session_end(benchmark::State& state) {
  http::Client client;
  for (auto _ : state) {
    state.PauseTiming();
    const json::Object event = tool_event();
    // Ten copies of one event, and the end below uses it as its body too, so that all of them name
    // the same session.
    const json::Array calls(10, json::Value{{"url", url}, {"body", event}});
    // Sent while the clock stands still: the session has to have its calls before it ends, but
    // only the end is measured.
    client.send(post("/hook/batch", json::write(calls)));
    const http::Client::Request end = post(end_url, json::write(event));
    state.ResumeTiming();
    if (!client.send(end).is_success()) state.SkipWithError("the end was not taken");
  }
}
BENCHMARK(session_end)->Threads(1)->Threads(8)->UseRealTime();

void hook_batch(benchmark::State& state) {
  // The 256 items are copies of one event and so belong to one session. The same number goes to
  // send below.
  const json::Array items(256, json::Value{{"url", url}, {"body", tool_event()}});
  send(state, post("/hook/batch", json::write(items)), 256);
}
BENCHMARK(hook_batch)->Threads(1)->Threads(8)->UseRealTime();

}  // namespace
}  // namespace orvane::hooks
