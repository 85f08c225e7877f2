// Which function answers which request.
//
//   http::Router router;
//   router.get("/pages/{id}", [&](const http::Request& request) { ... request.parameter("id") ... });
//   router.wrap(host_guard);            // around every route that stands here by now
//   router.merge(other_routes);         // not wrapped
//
// Handlers are plain blocking functions; each runs on a worker thread.
#pragma once

#include <any>
#include <cstddef>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/http.h"
#include "base/http_response.h"

namespace orvane::http {

struct Request {
  std::string method{};
  std::string path{};   // as sent, below the server's base path
  std::string query{};  // as sent, without the "?"
  Headers headers{};
  std::string body{};
  std::string peer{};  // the address of the caller's end of the connection
  std::vector<std::pair<std::string_view, std::string>> parameters{};
  // Fires when the caller hangs up, so that nobody goes on working for them.
  std::stop_token gone{};

  // The value of `{name}` in the route's path, decoded.
  std::string_view parameter(std::string_view name) const;

  // What a layer found out about the request (who calls), for the handlers behind it. One value of each
  // type; a later one takes the place of an earlier one.
  template <class T>
  void attach(T value) {
    std::erase_if(attached, [](const std::any& known) { return known.type() == typeid(T); });
    attached.emplace_back(std::move(value));
  }
  template <class T>
  const T* find() const {
    for (const std::any& known : attached)
      if (const T* value = std::any_cast<T>(&known)) return value;
    return nullptr;
  }

  std::vector<std::any> attached{};
};

using Handler = std::function<Response(Request&)>;
// Answers a request itself or passes it on.
using Layer = std::function<Response(Request&, const Handler& next)>;

class Router {
 public:
  static constexpr std::size_t default_body_limit = 2 * 1024 * 1024;

  // A path segment in braces takes any text, "{*path}" at the end all the rest; "/mcp/*" takes /mcp and all
  // below it. GET also answers HEAD.
  void get(std::string_view path, Handler handler) { add("GET", path, std::move(handler)); }
  void post(std::string_view path, Handler handler) { add("POST", path, std::move(handler)); }
  void add(std::string_view method, std::string_view path, Handler handler);

  // Puts `layer` around every route that is here now, and around the answer to unknown paths. The layer
  // that is put on last runs first.
  void wrap(const Layer& layer);
  // The largest body that the routes here accept; a larger one is answered with 413.
  void limit_body(std::size_t bytes);
  // Two handlers for the same method and path are a programming error.
  void merge(Router other);
  // Method and path of each route, as they were added.
  std::vector<std::pair<std::string, std::string>> entries() const;
  // Serves everything below `path` ("/memory"); all other paths are unknown. Handlers see the path
  // without it.
  void nest_under(std::string_view path) { base_path_ = path; }

  struct Match {
    const Handler* handler;
    std::size_t body_limit;
    // Answers for those whom the layers keep out and where nobody waits for a body, from the head alone. To others it
    // says `go_on`.
    const Handler* doorkeeper;
  };
  static constexpr int go_on = 100;  // as HTTP has it
  // Finds who answers, and fills the request's parameters and its path below the base path.
  Match match(Request& request) const;

 private:
  struct Path {
    std::vector<std::string> segments;
    std::vector<std::pair<std::string, Handler>> methods{};
    // Names the methods that are served here, behind the same layers as they.
    std::shared_ptr<std::string> allowed = std::make_shared<std::string>();
    Handler wrong_method{};
    Handler doorkeeper = [](const Request&) { return Response{.status = go_on}; };
    std::size_t body_limit = default_body_limit;
  };

  Path& path_at(const std::vector<std::string>& segments);

  std::vector<Path> paths_;
  std::string base_path_;
  Handler unknown_path_ = [](const Request&) { return Response{.status = 404}; };
};

}  // namespace orvane::http
