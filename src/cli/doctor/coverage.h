// Whether the memory has heard of what agents did in a project: their own files against the
// server's count.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/doctor/diagnosis.h"
#include "core/agent_kind.h"

namespace orvane::cli {

// Never fails: what can't be known by then has a reason.
Coverage look_at_coverage(const CoverageQuestion& question, const Invocation& invocation,
                          Deadline end);

// Agents that seem to report, and did work of which nothing arrived.
void check_coverage(const Diagnosis& diagnosis, Findings& findings, const Invocation& invocation);

}  // namespace orvane::cli
