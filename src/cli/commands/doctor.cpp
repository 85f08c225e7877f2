#include "cli/commands/doctor.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/error.h"
#include "cli/config.h"
#include "cli/doctor/diagnosis.h"
#include "cli/invocation.h"
#include "cli/own_command.h"

namespace orvane::cli {
namespace {

struct DoctorArgs {
  bool json = false;
};

json::Value to_json(const Diagnosis& diagnosis) {
  return {{"server", diagnosis.server},
          {"server_unreachable", !diagnosis.server_answers},
          {"identity", diagnosis.identity ? record::to_json(*diagnosis.identity) : nullptr},
          {"spool", {{"pending", diagnosis.waiting_events}}},
          {"connected", json::Array(diagnosis.connected.begin(), diagnosis.connected.end())},
          {"findings", to_json(diagnosis.findings)}};
}

void print(const Diagnosis& diagnosis, const Invocation& invocation) {
  if (diagnosis.server_answers) invocation.say("cli-doctor-server", {{"url", diagnosis.server}});
  if (!diagnosis.connected.empty())
    invocation.say("cli-doctor-connected",
                   {{"agents", fmt::to_string(fmt::join(diagnosis.connected, ", "))}});
  for (const Finding& finding : diagnosis.findings) finding.print();
}

// Without a configuration nothing else works, and it is the first thing that people break.
Diagnosis without_configuration(const std::exception& error, const Invocation& invocation) {
  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  findings.problem("configuration-broken", {{"reason", describe(error)}});
  return {.findings = std::move(findings.all)};
}

Diagnosis examine(Invocation& invocation) {
  const GlobalOptions& globals = invocation.globals;
  try {
    invocation.config = load_config(globals.config, globals.data_dir, invocation.env);
  } catch (const std::exception& error) {
    return without_configuration(error, invocation);
  }
  invocation.localizer = Localizer(globals.language.value_or(invocation.config.language));
  return diagnose(invocation);
}

int run(const DoctorArgs& args, Invocation& invocation) {
  const Diagnosis diagnosis = examine(invocation);
  if (args.json)
    invocation.print_json(to_json(diagnosis));
  else
    print(diagnosis, invocation);
  return 0;
}

}  // namespace

Command doctor_command() {
  return Command::of<DoctorArgs>("doctor", run, {flag<&DoctorArgs::json>("json")})
      .needs(Preparation::none);
}

}  // namespace orvane::cli
