// What the health page of the web interface shows: the server's own report, and what `orvane doctor` says of it.
#pragma once

#include "admin/operation.h"
#include "cli/line/invocation.h"
#include "web/frame/site.h"

namespace orvane::cli {

// `invocation` has to outlive it.
web::Health web_health(const admin::Services& services, const Invocation& invocation);

}  // namespace orvane::cli
