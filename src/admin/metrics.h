// GET /admin/metrics
#pragma once

#include "admin/operation.h"
#include "base/http_response.h"

namespace orvane::admin {

// The counts of the running server, in the text format that Prometheus reads. Asks neither the
// database nor the wiki, so it may come every few seconds.
http::Response metrics(const Services& services);

}  // namespace orvane::admin
