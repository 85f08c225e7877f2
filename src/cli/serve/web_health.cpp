/*
 * Makes the function that answers the health page: on each call it takes a fresh status report,
 * runs the doctor's checks on it and on the spool, and returns both as one JSON object.
 */
#include "cli/serve/web_health.h"

#include "admin/status.h"
#include "cli/agents/own_command.h"
#include "cli/doctor/memory.h"

namespace orvane::cli {

web::Health web_health(const admin::Services& services, const Invocation& invocation) {
  // The services are copied into the closure, the invocation is only referred to.
  return [services, &invocation](const Localizer& localizer) {
    // The same settings with the reader's localizer, so that the findings are worded for the
    // reader and not for whoever started the server.
    const Invocation for_reader{invocation.env, invocation.globals, localizer, invocation.config};
    const admin::StatusAnswer report = admin::status_of(services);
    Findings findings(localizer, own_command(invocation.globals, invocation.env));
    Diagnosis diagnosis{.server_answers = true};
    check_report(report, findings, for_reader);
    check_spool(diagnosis, findings, invocation.config.data_dir);
    json::Array checks;
    for (const Finding& finding : findings.all)
      checks.push_back({{"name", finding.name},
                        {"is_problem", finding.weight == Finding::Weight::problem},
                        {"text", finding.text},
                        {"advice", finding.advice}});
    json::Object health = record::to_json(report).as_object();
    health["checks"] = std::move(checks);
    health["spool"] = record::to_json(diagnosis.spool);
    return health;
  };
}

}  // namespace orvane::cli
