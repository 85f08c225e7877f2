// What else people trip over: peculiarities of single agents, and what is left of agentmemory, a
// tool that many have used before, with names like ours.
#pragma once

#include "cli/doctor/diagnosis.h"

namespace orvane::cli {

void check_muse(Findings& findings, const ProcessEnv& env);
void check_hermes(Findings& findings, const ProcessEnv& env);
void check_agentmemory(Findings& findings, const ProcessEnv& env);

}  // namespace orvane::cli
