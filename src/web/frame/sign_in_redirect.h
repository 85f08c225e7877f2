// Who opens a page without being signed in gets to the page where they can, and from there back. Where people have no
// accounts, their browser asks for the server's token.
#pragma once

#include <memory>

#include "base/http_router.h"
#include "web/frame/site.h"

namespace orvane::web {

// Stands around the gate of the pages.
http::Layer sign_in_redirect(std::shared_ptr<const Site> site);

http::Response redirect(std::string_view where);

// Where to go after signing in: `next` if that is a page of ours, else the first page.
std::string safe_next(std::string_view next, const SitePaths& paths);

}  // namespace orvane::web
