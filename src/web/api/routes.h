#pragma once

#include <functional>
#include <memory>

#include "auth/gates.h"
#include "base/http_input.h"
#include "web/frame/visit.h"

namespace orvane::web {

// What `make` returns, or {"error": text} with the status that fits: api::Refusal and all that says what was wrong
// with a request.
using MakeAnswer = std::function<json::Value(const Visit&)>;
http::Response answer_as_json(const Site& site, const http::Request& request, const MakeAnswer& make);

// The same for those who send a record.
template <record::Record Body>
http::Handler taking(std::shared_ptr<const Site> site, json::Value (*make)(const Visit&, const Body&)) {
  return [site = std::move(site), make](const http::Request& request) {
    Body body;
    if (auto refusal = http::read_body(request, Body::table(), &body)) return *std::move(refusal);
    return answer_as_json(*site, request, [&](const Visit& visit) { return make(visit, body); });
  };
}

// Pages of the origins in `cors_allow_origins` may read it too.
void add_api(GuardedRoutes& routes, std::shared_ptr<const Site> site);

}  // namespace orvane::web
