// Who gets through to a route. The server takes routes only together with their gate, so that none
// is open by mistake:
//
//   GuardedRoutes routes(auth);
//   routes.add(Gate::operators, admin::routes(services));
//   server.start(std::move(routes).router());
//
// A gate looks at who calls. What a caller may see of a project is asked for each of them:
// AuthState::viewer_of and store/access.h.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "auth/auth_state.h"
#include "base/http_router.h"
#include "base/record.h"

namespace orvane {

enum class Gate {
  everybody,  // also who has no credential: these routes say nothing of anybody
  proxy,      // the one that signs people in, for questions of its own
  signed_in,  // people with a browser, also those who must choose a password first
  people,     // the same, once they have
  pages,      // whoever has a credential, in a browser or not: what people read, and its API
  programs,   // agents, hooks and commands: whoever has a credential, if the server asks for one
  operators,  // whoever runs the server: with accounts that is root alone
  root,  // always: what people may here is decided by nobody else, so the first of them takes a
         // token
};
const record::Names& names_of(Gate);

class GuardedRoutes {
 public:
  // `auth` must outlive the routes.
  explicit GuardedRoutes(AuthState& auth);

  // `around` stands outside the gate and sees its refusals too.
  void add(Gate gate, http::Router routes, const http::Layer& around = {});
  // To be served. The log tells at its level debug which routes there are, and behind which gates.
  http::Router router() &&;

 private:
  AuthState& auth_;
  http::Router router_;
};

}  // namespace orvane
