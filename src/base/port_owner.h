// Whose programs listen on this machine. Its ports belong to whoever takes them first, so what is meant
// for the own server may reach somebody else's.
#pragma once

#include <optional>
#include <string>

#include "base/url.h"

namespace orvane {

// The other user of this machine whose program gets what is sent to `url`, when that says localhost or an
// address of it: whoever names a server in any other way has chosen it. Nothing for one's own programs, those
// of root and of the trusted account, and where nobody listens or the system does not tell.
std::optional<std::string> stranger_behind(const Url& url);

// The same for a connection that stands. Its other end can't change hands any more, as the port can.
std::optional<std::string> stranger_behind(const Url& url, int socket);

// The account under which the user's own server runs, where that is another: its name or number. Call it before
// there are other threads.
void trust_listener(std::string account);

}  // namespace orvane
