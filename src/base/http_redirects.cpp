/*
 * Repeats a request at each address that a redirect names, until an answer is no redirect to
 * follow. One loop does the sending, counting and timing; a policy function rewrites the request
 * for the next place or throws to stop. One policy holds on to the origin, the other lets
 * downloads leave it with few headers.
 */
#include "base/http_redirects.h"

#include <fmt/format.h>

#include <algorithm>

namespace orvane::http {
namespace {

std::string origin_of(const Url& url) {
  return url.scheme + "://" + url.authority();
}

[[noreturn]] void refuse(const std::string& reason) {
  throw ClientError(ClientError::Kind::other, reason);
}

// Sends the request again where redirects lead. `go` changes it to the next place, or throws.
Client::Response follow(Client& client, Client::Request request, const Client::Receive& receive,
                        std::initializer_list<int> followed,
                        const std::function<void(Client::Request&, Url)>& go) {
  const auto begin = std::chrono::steady_clock::now();
  const auto limit = request.timeout;
  for (int redirects = 0;; ++redirects) {
    // An answer goes back to the caller as it is when its status isn't followed, or when
    // `Location` is absent or can't be resolved, so callers may still see a 3xx status.
    Client::Response response = client.send(request, receive);
    const auto location = response.headers.find("Location");
    if (!location || !std::ranges::count(followed, response.status)) return response;
    std::optional<Url> next = request.url.resolve(*location);
    if (!next) return response;
    go(request, *std::move(next));
    // The count starts at 0 with the first request, so ten redirects are followed and the eleventh
    // ends here.
    if (redirects == 10) refuse("too many redirects");
    if (limit) {
      const auto used = std::chrono::steady_clock::now() - begin;
      // The timeout covers the whole chain, not each request: with 10 s allowed and 3.2 s used,
      // the next one gets 6800 ms.
      request.timeout = *limit - std::chrono::floor<std::chrono::milliseconds>(used);
    }
  }
}

void stay_within_origin(Client::Request& request, Url next) {
  if (origin_of(next) != origin_of(request.url)) {
    refuse(fmt::format(
        "refused a redirect to another origin ({}); set the endpoint to its final URL",
        origin_of(next)));
  }
  // Only path and query are replaced. Method, headers, body and the rest of the URL go out again
  // unchanged.
  request.url.path = next.path;
  request.url.query = next.query;
}

void go_anywhere(Client::Request& request, Url next) {
  if (request.url.scheme == "https" && next.scheme != "https")
    refuse(fmt::format("refused a redirect to the insecure {}", origin_of(next)));
  // Within one origin the headers may all stay, so the stricter policy does the work.
  if (origin_of(next) == origin_of(request.url)) return stay_within_origin(request, std::move(next));
  Headers harmless;
  for (const std::string_view name : {"Accept", "User-Agent", "Range"})
    if (const auto value = request.headers.find(name)) harmless.add(name, *value);
  // The dropped headers are gone for the rest of the chain, even if a later redirect leads back to
  // the first origin.
  request.headers = std::move(harmless);
  request.url = std::move(next);
}

}  // namespace

Client::Response send_within_origin(Client& client, Client::Request request,
                                    const Client::Receive& receive) {
  // 303 is left out: it leads to another thing, not to another place of this one.
  return follow(client, std::move(request), receive, {301, 302, 307, 308}, stay_within_origin);
}

Client::Response download(Client& client, Client::Request request, const Client::Receive& receive) {
  return follow(client, std::move(request), receive, {301, 302, 303, 307, 308}, go_anywhere);
}

}  // namespace orvane::http
