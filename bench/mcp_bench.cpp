/*
 * Measures one tool call over HTTP, from sending the request to having the response, with up to 64
 * clients at once. The threads share one server that is made on first use, and each sends the same
 * request through a client of its own. Each thread keeps its own times, and the library brings the
 * results together.
 */
#include <algorithm>
#include <benchmark/benchmark.h>

#include "base/http_client.h"
#include "base/http_server.h"
#include "mcp/http_transport.h"
#include "mcp/test_server.h"

namespace orvane::mcp {
namespace {

struct Served : TestServer {
  http::Server listener{{.bind = "127.0.0.1:0"}};

  // Starts listening in the body of the constructor, when listener and the members of TestServer
  // are complete.
  Served() { listener.start(protect(http_routes(server, Sessions::none), auth)); }
};

// Each thread is a client with a connection of its own.
void call_memory_status(benchmark::State& state) {
  static Served served;
  const http::Client::Request request{
      .url = *Url::parse("http://" + served.listener.address() + "/mcp"),
      .method = "POST",
      .headers =
          [] {
            http::Headers headers;
            headers.add("content-type", "application/json");
            return headers;
          }(),
      .body =
          R"({"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"memory_status"}})"};
  http::Client client;
  std::vector<double> micros;
  for (auto _ : state) {
    const auto begin = std::chrono::steady_clock::now();
    if (!client.send(request).is_success()) state.SkipWithError("the call failed");
    micros.push_back(
        std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - begin)
            .count());
  }
  // Puts just the middle element in its place, which is cheaper than sorting; the line below reads
  // that same index.
  std::ranges::nth_element(micros, micros.begin() + std::ssize(micros) / 2);
  // Counters of several threads are added up by default. With kAvgThreads the result is the mean
  // of the medians of the threads.
  state.counters["median_us"] =
      benchmark::Counter(micros[micros.size() / 2], benchmark::Counter::kAvgThreads);
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(call_memory_status)->Threads(1)->Threads(8)->Threads(64)->UseRealTime();

}  // namespace
}  // namespace orvane::mcp
