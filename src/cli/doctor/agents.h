// How agents are connected, by their own settings.
#pragma once

#include "cli/doctor/servers.h"

namespace orvane::cli {

void check_agents(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation);

}  // namespace orvane::cli
