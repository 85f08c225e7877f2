// The headers X-Memory-Actor-*, in which a request tells who works, with which agent, in which
// session.
#pragma once

#include <stdexcept>

#include "base/http.h"
#include "core/caller.h"

namespace orvane {

// Takes agent, client and session from the headers. Any client may say these of itself; for whom it
// works, it has to prove.
void describe_client(ActorContext& actor, const http::Headers& headers);

bool has_actor_headers(const http::Headers& headers);

// The admission webhooks that the header X-Memory-Skip-Admission-Chain names, separated by commas.
std::vector<std::string> webhooks_to_skip(const http::Headers& headers);

// A trusted proxy sent no usable identity. The text is the answer to it.
class AssertionError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// The person whom a trusted proxy has signed in. The proxy must replace the actor headers of its
// clients: a repeated header or a list in one shows that it appends to them, and then anybody could
// be anyone.
ActorContext asserted_identity(const http::Headers& headers);

}  // namespace orvane
