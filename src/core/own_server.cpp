/*
 * Keeps requests from going to a server on this machine that runs under another user's account.
 * Both functions ask stranger_behind who owns the server and turn an answer into a ClientError;
 * one does so through the request's peer check, the other at once.
 */
#include "core/own_server.h"

#include <fmt/format.h>

#include "base/port_owner.h"

namespace orvane {
namespace {

[[noreturn]] void refuse(const Url& url, const std::string& stranger) {
  constexpr bool never_connected = true;
  throw http::ClientError(
      http::ClientError::Kind::other,
      fmt::format("the server on port {} of this machine belongs to another user ({}), who would see "
                  "what you send. Choose a port of your own: write `bind = \"127.0.0.1:PORT\"` into your "
                  "config.toml and start your server with `orvane serve --transport http`. (If your own server "
                  "runs under that account, write `server_account = \"{}\"` there. A server that "
                  "several people share is reached by this machine's name, not by localhost.)",
                  url.port, stranger, stranger),
      0, never_connected);
}

}  // namespace

http::Client::Response send_to_own_server(http::Client& client, http::Client::Request request,
                                          const http::Client::Receive& receive) {
  // The closure holds its own copy of the URL, so it does not depend on the request that carries
  // it. With a socket the check is about that very connection, without one about the URL alone.
  request.check_peer = [url = request.url](std::optional<int> socket) {
    if (const auto stranger = socket ? stranger_behind(url, *socket) : stranger_behind(url))
      refuse(url, *stranger);
  };
  return client.send(request, receive);
}

void refuse_strangers_server(const Url& url) {
  if (const auto stranger = stranger_behind(url)) refuse(url, *stranger);
}

}  // namespace orvane
