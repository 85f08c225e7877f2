// What agents report: does it arrive, and does it become memory?
#pragma once

#include <filesystem>

#include "admin/status.h"
#include "cli/doctor/diagnosis.h"

namespace orvane::cli {

// Events that wait on this machine.
void check_spool(Diagnosis& diagnosis, Findings& findings, const std::filesystem::path& data_dir);

// Asks the server for its report, and checks that.
void check_memory(const Diagnosis& diagnosis, Findings& findings, const Invocation& invocation);

// What the server says against itself.
void check_report(const admin::StatusAnswer& report, Findings& findings,
                  const Invocation& invocation);

}  // namespace orvane::cli
