// On a machine with several people, all of them would share the memory of whoever started a server first:
// its usual port is the same for everybody.
#pragma once

#include "base/url.h"

namespace orvane::cli {

// Throws an http::ClientError that says what to do when another user's program would get the request.
void refuse_strangers_server(const Url& url);

}  // namespace orvane::cli
