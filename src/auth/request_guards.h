// Refuse requests that a web browser makes on behalf of some other site. Both run before any handler
// and look at nothing but the request's head.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/http_router.h"

namespace orvane {

// Against host names that are pointed at this machine to reach it through a browser: only requests for
// one of the allowed hosts pass. An entry may name a port, or leave it open.
http::Layer host_guard(std::vector<std::string> allowed_hosts);

// For a server without any authentication: refuses what a browser page sends, and lets the handoff be
// fetched only by this machine's own hooks.
http::Response browser_guard(http::Request& request, const http::Handler& next);

// For pages that people open. A link on another site may lead here; nothing there may load them in any other
// way, as a picture or by a script, since looking at some of them costs something.
http::Response reader_guard(http::Request& request, const http::Handler& next);

// For somebody whom a proxy has signed in: it adds what proves that to whatever their browser sends, also on
// behalf of other sites. The answer to those, and to whoever takes a handoff without being one of our programs;
// nothing for all else, such as a link that somebody followed.
std::optional<http::Response> refuse_other_sites(const http::Request& request);

bool changes_nothing(std::string_view method);

// "localhost:49374" is localhost, "[::1]:49374" is ::1.
std::string_view strip_port(std::string_view host);
// Whether a Host header names this machine: localhost, *.localhost, 127.0.0.0/8, ::1.
bool is_loopback_host(std::string_view host);

}  // namespace orvane
