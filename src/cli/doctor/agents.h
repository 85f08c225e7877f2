// How agents are connected, by their own settings.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "cli/agents/table.h"
#include "cli/doctor/servers.h"

namespace orvane::cli {

// A server that an agent's settings lead to.
struct Destination {
  const agents::Agent* agent;
  std::string_view whose;  // "hooks" or "tools"
  std::string url;
};

// Asks those servers too, and leaves their answers to `check_destinations`.
std::vector<Destination> check_agents(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                                      const Invocation& invocation);
void check_destinations(const std::vector<Destination>& destinations, Servers& servers,
                        Findings& findings, const Invocation& invocation);

}  // namespace orvane::cli
