// POST /admin/llm-test
#pragma once

#include "admin/operation.h"
#include "base/http_router.h"

namespace orvane::admin {

// Sends one short question to the server's default language model, and tells what came of it.
http::Response llm_test(const Services& services, const http::Request& request);

}  // namespace orvane::admin
