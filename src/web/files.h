// Files as browsers load them.
#pragma once

#include <string>
#include <string_view>

#include "base/http_router.h"

namespace orvane::web {

// Its type follows from the name.
http::Response file_answer(std::string_view name, std::string content);

// A layer: no other site may show our pages within its own.
http::Response not_framed(http::Request& request, const http::Handler& next);

}  // namespace orvane::web
