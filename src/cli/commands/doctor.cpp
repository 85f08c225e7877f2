/*
 * Examines the installation and tells what it found, as lines for people or as JSON. It loads the
 * configuration itself, so that a broken one becomes a finding in the diagnosis instead of an
 * error that ends the command. With a configuration in place, examine() sets the language and
 * leaves the rest to diagnose(). Both ways yield the same Diagnosis type, so printing need not
 * know which was taken.
 */
#include "cli/commands/doctor.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/error.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/doctor/diagnosis.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

struct DoctorArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  // The default is taken from CoverageQuestion, so the command and the question can't drift apart.
  std::uint32_t since_days = CoverageQuestion().since_days;
  bool json = false;
};

// Goes from the general to the particular: server, identity, agents, project, native memories, and
// findings last. Parts that are absent or empty are skipped without a word, so a diagnosis that
// was cut short prints just what it has.
void print(const Diagnosis& diagnosis, const Invocation& invocation) {
  if (diagnosis.server_answers) invocation.say("cli-doctor-server", {{"url", diagnosis.server}});
  if (const auto& who = diagnosis.identity; who && who->distinguishes_operators)
    invocation.say("cli-doctor-identity", {{"name", who->operator_key.value_or("?")},
                                           {"level", std::string(record::name(who->level))}});
  if (!diagnosis.connected.empty())
    invocation.say("cli-doctor-connected",
                   {{"agents", fmt::to_string(fmt::join(diagnosis.connected, ", "))}});
  if (const auto& why = diagnosis.coverage.why)
    invocation.say("cli-doctor-place",
                   {{"project", fmt::format("{}/{}", diagnosis.coverage.workspace, diagnosis.coverage.project)},
                    {"why", std::string(record::name(*why))}});
  std::vector<std::string> counts;
  // Rows without a captured count are left out, since there is nothing to compare. With a local
  // total of 12 and 9 captured, the entry reads "12/9" after the agent's name.
  for (const Coverage::Row& row : diagnosis.coverage.rows)
    if (row.captured)
      counts.push_back(
          fmt::format("{} {}/{}", record::name(row.agent), row.local.total, *row.captured));
  if (!counts.empty() && !diagnosis.coverage.is_unknown())
    invocation.say("cli-doctor-coverage", {{"project", diagnosis.coverage.project},
                                           {"counts", fmt::to_string(fmt::join(counts, ", "))}});
  for (const Coverage::Row& row : diagnosis.coverage.rows)
    if (row.mixed_capture_sessions.value_or(0) > 0)
      invocation.say("cli-doctor-mixed-capture", {{"agent", record::name(row.agent)},
                                                  {"count", *row.mixed_capture_sessions}});
  // A project that no session has begun belongs to no repository, and nobody need care.
  const auto& place = diagnosis.coverage.coordinate.server;
  // At most one of the two messages appears, and a collision goes before a new name. An
  // unclaimed_identityless collision does not count here, so such a project can still be told of
  // its new name.
  if (place && place->collision_reason &&
      place->collision_reason != projects::Collision::unclaimed_identityless)
    invocation.say("cli-doctor-collision",
                   {{"project", diagnosis.coverage.project},
                    {"reason", std::string(record::name(*place->collision_reason))}});
  else if (place && place->rename_eligible && place->current_name)
    invocation.say("cli-doctor-new-name", {{"project", *place->current_name},
                                           {"name", place->canonical_candidate.value_or("?")}});
  // Else a finding tells why.
  if (diagnosis.identity && diagnosis.coverage.problem && !diagnosis.coverage.is_ambiguous)
    invocation.say("cli-doctor-coverage-unknown", {{"reason", *diagnosis.coverage.problem}});
  for (const NativeMemory& memory : diagnosis.native_memories) {
    // A memory without files has nothing to tell.
    if (memory.file_count == 0) continue;
    // The status loses its blanks because a Fluent variant key can't contain any: a name like "a
    // b" is passed as "a-b".
    invocation.say(
        "cli-doctor-native-memory",
        {{"agent", record::name(memory.agent)},
         {"path", display_path(memory.path)},
         {"count", memory.file_count},
         {"status", text::replace_all(std::string(record::name(memory.status)), " ", "-")}});
  }
  for (const Finding& finding : diagnosis.findings) finding.print();
}

// Without a configuration nothing else works, and it is the first thing that people break.
Diagnosis without_configuration(const std::exception& error, const Invocation& invocation) {
  // Uses the localizer that the invocation came with, as the configured language could not be
  // read.
  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  findings.problem("configuration-broken", {{"reason", describe(error)}});
  return {.findings = std::move(findings.all)};
}

Diagnosis examine(const DoctorArgs& args, Invocation& invocation) {
  const GlobalOptions& globals = invocation.globals;
  // Only loading is guarded. What diagnose() throws is not a broken configuration and passes
  // through to the caller.
  try {
    invocation.config = load_config(globals.config, globals.data_dir, invocation.env);
  } catch (const std::exception& error) {
    return without_configuration(error, invocation);
  }
  // Has to stand between loading and diagnosing: it needs the configured language, and diagnose()
  // is handed the invocation with its localizer. A language among the global options wins over the
  // configured one.
  invocation.localizer = Localizer(globals.language.value_or(invocation.config.language));
  return diagnose(invocation, {args.workspace, args.project, args.since_days});
}

int run(const DoctorArgs& args, Invocation& invocation) {
  const Diagnosis diagnosis = examine(args, invocation);
  if (args.json)
    invocation.print_json(to_json(diagnosis));
  else
    print(diagnosis, invocation);
  // Findings don't change the exit code; a script has to read the JSON to learn of them.
  return 0;
}

}  // namespace

// Preparation::none goes with examine(), which loads the configuration on its own and must get the
// chance to report its failure.
Command doctor_command() {
  return Command::of<DoctorArgs>(
             "doctor", run,
             {option<&DoctorArgs::workspace>("workspace"), option<&DoctorArgs::project>("project"),
              option<&DoctorArgs::since_days>("since_days"), flag<&DoctorArgs::json>("json")})
      .needs(Preparation::none);
}

}  // namespace orvane::cli
