/*
 * Shows the server's health report to operators, after making its last write and its write queue
 * readable.
 */
#include "web/pages/pages.h"

namespace orvane::web {

http::Response health_page(const Visit& visit) {
  visit.check_operator();
  json::Object report = visit.site.health(visit.localizer);
  // Milliseconds become microseconds here: 5 gives 5000. Without a number there is no last_write.
  if (const json::Value* persisted = json::find(report["ingest"], "last_persisted_ms"); persisted && persisted->is_number())
    report["last_write"] = visit.time(persisted->to_number<Micros>() * 1000);
  const auto& queue = report["write_queue"].as_array();
  // queue refers to the very value that is replaced here, so it must not be used afterwards. at()
  // throws if one of the two numbers is absent.
  report["write_queue"] = fmt::format("{}/{}", queue.at(0).to_number<std::uint64_t>(), queue.at(1).to_number<std::uint64_t>());
  return visit.show({.title = visit.text("web-health-title"), .entry = "health"}, "web/templates/health.html",
                    std::move(report));
}

}  // namespace orvane::web
