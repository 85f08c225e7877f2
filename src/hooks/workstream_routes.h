// What `orvane run` and the commands around it ask of the server, all below /workstream:
//
//   POST runs                  begins a managed run
//   GET  runs/{run}            how it stands
//   POST runs/{run}/heartbeat  the launcher is still there
//   POST runs/{run}/cancel     the agent was not started
//   POST runs/{run}/context    what others did there, for agents that hear nothing of their hooks when they start...
//   POST runs/{run}/context/accept  ...and that this one has read it
//   POST runs/{run}/finish     what was said and done, in one or several posts
//   POST project-candidates    the projects of one name, to choose from
//   POST recent, rename        the workstreams of a checkout
//   GET  recent                the caller's own, in all checkouts
//   GET  {workstream}/events   what was said and done there
//
// Beside them, POST /hook/attach/poll tells a session without a launcher whether it still works in its workstream.
#pragma once

#include "base/http_router.h"
#include "core/sanitize.h"
#include "hooks/session_start.h"
#include "hooks/workstream_requests.h"

namespace orvane::hooks {

// The services must outlive the routes.
http::Router workstream_routes(const ContextServices& services, const Sanitizer& sanitizer);

}  // namespace orvane::hooks
