/*
 * Stops a request before it is sent when the program listening behind the URL belongs to another
 * user, and tells the person how to run a server of their own.
 */
#include "cli/server/strangers_server.h"

#include <fmt/format.h>

#include "base/http_client.h"
#include "base/port_owner.h"

namespace orvane::cli {

void refuse_strangers_server(const Url& url) {
  const auto stranger = stranger_behind(url);
  if (!stranger) return;
  // Named for the reader's sake: it tells whoever catches the error that no connection was made.
  constexpr bool never_connected = true;
  throw http::ClientError(
      http::ClientError::Kind::other,
      fmt::format("the server on port {} of this machine belongs to another user ({}), who would see "
                  "what you send. Choose a port of your own: write `bind = \"127.0.0.1:PORT\"` into your "
                  "config.toml and start your server with `orvane serve --transport http`. (A server that "
                  "several people share is reached by this machine's name, not by localhost.)",
                  url.port, *stranger),
      0, never_connected);
}

}  // namespace orvane::cli
