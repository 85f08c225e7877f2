// Requests that go where redirects lead, at most ten times.
#pragma once

#include "base/http_client.h"

namespace orvane::http {

// Sends the same request again. Never to another origin, which would get to see its headers: that is a
// failure.
Client::Response send_within_origin(Client& client, Client::Request request,
                                    const Client::Receive& receive = {});

// Fetches what may lie anywhere: large files often do on other hosts than the one that names them. Of the
// headers, others than the first origin see only those that say what is wanted, so a key stays where it
// belongs. A secure address never leads to one that is not.
Client::Response download(Client& client, Client::Request request, const Client::Receive& receive = {});

}  // namespace orvane::http
