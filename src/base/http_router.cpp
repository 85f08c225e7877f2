/*
 * Finds the handler for a request by comparing its path, cut at slashes, with the registered
 * patterns. Each path keeps its methods, an answer to wrong methods, a doorkeeper and a body
 * limit. `wrap` and `limit_body` change only the paths registered by then, so routes have to be
 * added before them. A match points into the router, which must outlive it and stay unchanged
 * while it is used.
 */
#include "base/http_router.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <span>
#include <stdexcept>

#include "base/text.h"
#include "base/url.h"

namespace orvane::http {
namespace {

using Segments = std::vector<std::string_view>;

bool is_parameter(std::string_view segment) {
  return segment.starts_with('{') && segment.ends_with('}');
}
bool takes_rest(std::string_view segment) {
  return segment.starts_with("{*");
}

// Cuts pattern and path to the part that has to agree, then compares them segment by segment. With
// "mcp", "*" only "mcp" is compared; with "files", "{*path}" the path "files", "a", "b" is cut to
// "files", "a". A parameter never takes an empty segment. The pattern must have at least one
// segment.
bool fits(std::span<const std::string> pattern, std::span<const std::string_view> path) {
  if (pattern.back() == "*") {
    pattern = pattern.first(pattern.size() - 1);
    if (path.size() > pattern.size()) path = path.first(pattern.size());
  } else if (takes_rest(pattern.back()) && path.size() > pattern.size()) {
    path = path.first(pattern.size());
  }
  return std::ranges::equal(pattern, path, [](std::string_view wanted, std::string_view given) {
    return wanted == given || (is_parameter(wanted) && !given.empty());
  });
}

bool serves(const std::vector<std::pair<std::string, Handler>>& methods, std::string_view method) {
  return std::ranges::any_of(methods, [&](const auto& known) { return known.first == method; });
}

bool is_spelled_out(const std::vector<std::string>& pattern) {
  return pattern.back() != "*" && std::ranges::none_of(pattern, is_parameter);
}

}  // namespace

std::string_view Request::parameter(std::string_view name) const {
  for (const auto& [known, value] : parameters)
    if (known == name) return value;
  throw std::logic_error(fmt::format("the route has no parameter {}", name));
}

Router::Path& Router::path_at(const std::vector<std::string>& segments) {
  if (const auto known = std::ranges::find(paths_, segments, &Path::segments); known != paths_.end())
    return *known;
  Path& path = paths_.emplace_back(Path{.segments = segments});
  // The list is shared, not copied, so methods that are added later show up in this answer even
  // after layers were wrapped around it.
  path.wrong_method = [allowed = path.allowed](const Request&) {
    Response response{.status = 405};
    response.headers.add("allow", *allowed);
    return response;
  };
  return path;
}

void Router::add(std::string_view method, std::string_view path, Handler handler) {
  const Segments pieces = text::split(path, '/');
  // The reference holds only until `paths_` grows again.
  Path& here = path_at({pieces.begin(), pieces.end()});
  for (const auto& [known, other] : here.methods)
    if (known == method) throw std::logic_error(fmt::format("{} {} has two handlers", method, path));
  here.methods.emplace_back(method, std::move(handler));
  *here.allowed += fmt::format("{}{}", here.allowed->empty() ? "" : ",",
                               method == "GET" ? "GET,HEAD" : method);
}

void Router::wrap(const Layer& layer) {
  // Each wrapped handler keeps its own copy of the layer and of the handler that was there before.
  const auto wrapped = [&](Handler next) -> Handler {
    return [layer, next = std::move(next)](Request& request) { return layer(request, next); };
  };
  for (Path& path : paths_) {
    for (auto& [method, handler] : path.methods) handler = wrapped(std::move(handler));
    path.wrong_method = wrapped(std::move(path.wrong_method));
    // The doorkeeper gets the same layers as the handlers, so a layer that turns a caller away
    // does so here too, before the body is read.
    path.doorkeeper = wrapped(std::move(path.doorkeeper));
  }
  unknown_path_ = wrapped(std::move(unknown_path_));
}

void Router::limit_body(std::size_t bytes) {
  for (Path& path : paths_) path.body_limit = bytes;
}

// Takes over the paths of the other router with their layers and limits, but not its base path or
// its answer to unknown paths. A path known to both stays as two entries, so each keeps its own
// layers.
void Router::merge(Router other) {
  for (Path& path : other.paths_) {
    for (Path& known : paths_) {
      if (known.segments != path.segments) continue;
      for (const auto& [method, handler] : path.methods)
        if (serves(known.methods, method))
          throw std::logic_error(fmt::format("{} {} stands in two routers", method, fmt::join(path.segments, "/")));
      *known.allowed += "," + *path.allowed;
      *path.allowed = *known.allowed;
    }
    paths_.push_back(std::move(path));
  }
}

std::vector<std::pair<std::string, std::string>> Router::entries() const {
  std::vector<std::pair<std::string, std::string>> entries;
  // Grouped by path: GET /a, GET /b, POST /a come out as GET /a, POST /a, GET /b. The base path is
  // not included.
  for (const Path& path : paths_)
    for (const auto& [method, handler] : path.methods)
      entries.emplace_back(method, fmt::to_string(fmt::join(path.segments, "/")));
  return entries;
}

Router::Match Router::match(Request& request) const {
  static const Handler outside = [](const Request&) { return Response{.status = 404}; };
  if (!base_path_.empty()) {
    const std::string_view path = request.path;
    // Below "/memory", the path "/memory/x" becomes "/x" and "/memory" becomes "/", while
    // "/memoryx" is outside. No layer runs for what is outside.
    if (!path.starts_with(base_path_) ||
        (path.size() > base_path_.size() && path[base_path_.size()] != '/'))
      return {&outside, default_body_limit, &outside};
    request.path.erase(0, base_path_.size());
    if (request.path.empty()) request.path += '/';
  }

  // These are views into `request.path`, so the path must not change from here on.
  const Segments given = text::split(request.path, '/');
  const std::string_view method = request.method == "HEAD" ? "GET" : std::string_view(request.method);
  // A path spelled out leads before one with parameters. Two routers may serve one path with different methods.
  const auto rank = [&](const Path& path) {
    // Pairs compare from the left, so a spelled-out path wins even if it lacks the method, which
    // then gets a 405. Among equals the first one added stays.
    return std::pair(is_spelled_out(path.segments), serves(path.methods, method));
  };
  const Path* found = nullptr;
  for (const Path& path : paths_) {
    if (fits(path.segments, given) && (!found || rank(path) > rank(*found))) found = &path;
  }
  if (!found) return {&unknown_path_, default_body_limit, &unknown_path_};
  for (std::size_t i = 0; i < found->segments.size(); ++i) {
    const std::string_view segment = found->segments[i];
    if (takes_rest(segment)) {
      // Runs from this segment to the end of the whole path, which brings back the slashes that
      // the split took out.
      const std::string_view rest(given[i].data(), std::string_view(request.path).end());
      // "{*path}" has 7 characters; leaving out three of them gives the name "path". The name is a
      // view into the router's own segments.
      request.parameters.emplace_back(segment.substr(2, segment.size() - 3), percent_decode(rest));
    } else if (is_parameter(segment)) {
      request.parameters.emplace_back(segment.substr(1, segment.size() - 2), percent_decode(given[i]));
    }
  }
  const auto served = std::ranges::find(found->methods, method, [](const auto& entry) {
    return std::string_view(entry.first);
  });
  // The refusal is its own doorkeeper, so it can be given from the head alone.
  if (served == found->methods.end()) return {&found->wrong_method, found->body_limit, &found->wrong_method};
  return {&served->second, found->body_limit, &found->doorkeeper};
}

}  // namespace orvane::http
