// What goes to the user's own server: tokens, and what agents do all day. On a machine with several people, its
// port belongs to whoever takes it first.
#pragma once

#include "base/http_client.h"
#include "base/url.h"

namespace orvane {

// Whoever sends a token or an event to a server of orvane does it here. Throws an http::ClientError that says
// what to do when another user's program would get the request; that program sees nothing of it.
http::Client::Response send_to_own_server(http::Client& client, http::Client::Request request,
                                          const http::Client::Receive& receive = {});

// Asks the same where nothing is sent.
void refuse_strangers_server(const Url& url);

}  // namespace orvane
