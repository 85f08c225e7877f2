// What agents captured, for the people who signed in with a browser:
//
//   GET /management/v1/projects
//   GET /management/v1/sessions?workspace=&project=&offset=
//   GET /management/v1/sessions/{id}/observations?workspace=&project=&offset=
//   POST /management/v1/sessions/{id}/purge    forgets a session for good
//
// Each sees the projects that they may read, and of their sessions their own and those of nobody.
// Only their own they may purge. Root may do either with all.
#pragma once

#include "auth/auth_state.h"
#include "core/settings.h"
#include "wiki/wiki.h"

namespace orvane::web {

// For Gate::people.
struct Services {
  const Config& config;
  AuthState& auth;
  Wiki& wiki;
  AdmissionChain& admission;
};
http::Router session_management_routes(const Services& services);

}  // namespace orvane::web
