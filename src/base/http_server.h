// A few threads do all reading and writing of the network; each complete request is handled by a plain
// function on a worker thread. Idle connections hold no thread.
//
// One thread for each connection was the other choice: simpler, but agents keep their connections open
// all day, and a thousand idle threads cost memory and scheduling. Handlers written as coroutines would
// spread through the whole program.
#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <string>

#include "base/http_router.h"

namespace orvane::http {

struct ServerOptions {
  std::string bind;                            // "127.0.0.1:49374", "[::1]:0", "localhost:8080"
  std::chrono::seconds tcp_keepalive{60};      // 0: none
  std::size_t network_threads = 4;
  std::size_t most_workers = 512;
  std::size_t most_connections = 1'000'000;    // and no more than the system lets this process have
};

class Server {
 public:
  // Binds the address; throws std::system_error when that fails. Nothing is served yet.
  explicit Server(const ServerOptions& options);
  // Ends at once whatever still runs.
  ~Server();

  // The address that was really bound, with its port: "127.0.0.1:49374", "[::1]:49374".
  std::string address() const;
  // 127.0.0.0/8 or ::1.
  bool is_loopback() const;

  void start(Router router);

  // Accepts no more connections, closes idle ones and event streams, and lets running requests end.
  // Returns false when some still run after `grace`.
  bool drain(std::chrono::milliseconds grace);

 private:
  struct Edge;
  std::unique_ptr<Edge> edge_;
};

}  // namespace orvane::http
