#include "cli/commands/doctor.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/error.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/auth_posture.h"
#include "cli/config.h"
#include "cli/doctor/diagnosis.h"
#include "cli/hook/spool.h"
#include "cli/invocation.h"
#include "cli/own_command.h"

namespace orvane::cli {
namespace {

struct DoctorArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint32_t since_days = CoverageQuestion().since_days;
  bool json = false;
};

template <class T>
json::Value or_null(const std::optional<T>& value) {
  return value ? json::Value(*value) : json::Value();
}

json::Value entry(const Coverage::Row& row) {
  return {{"agent", record::name(row.agent)},
          {"local_total", row.local.total},
          {"local_recent", row.local.recent},
          {"captured", or_null(row.captured)},
          {"uncaptured", or_null(row.is_uncaptured)}};
}

json::Value entry(const NativeMemory& memory) {
  return {{"agent", record::name(memory.agent)},
          {"path", display_path(memory.path)},
          {"file_count", memory.file_count},
          {"status", record::name(memory.status)}};
}

json::Value entry(const agents::InstalledPlugin& plugin) {
  return {{"harness", record::name(plugin.agent)},
          {"version", or_null(plugin.version)},
          {"enabled", plugin.is_enabled},
          {"binary_version", ORVANE_VERSION}};
}

template <class T>
json::Array entries(const std::vector<T>& all) {
  json::Array list;
  for (const T& one : all) list.push_back(entry(one));
  return list;
}

json::Value age_of(const std::optional<std::uint64_t>& time_ms) {
  const std::uint64_t now_ms = now_micros() / 1000;
  return time_ms ? json::Value(now_ms - std::min(now_ms, *time_ms)) : json::Value();
}

json::Value auth_posture(const Diagnosis& diagnosis) {
  if (!diagnosis.identity) return nullptr;
  const bool has_token = diagnosis.identity->level != AuthLevel::anonymous;
  return json::Value(record::name(auth_posture_of(has_token, diagnosis.server)));
}

json::Value to_json(const Diagnosis& diagnosis) {
  const Coverage& coverage = diagnosis.coverage;
  json::Array uncaptured;
  for (const Coverage::Row& row : coverage.rows)
    if (row.is_uncaptured.value_or(false)) uncaptured.emplace_back(record::name(row.agent));
  json::Value problem;
  if (coverage.problem) problem = json::Object{{"reason", *coverage.problem}};
  return {{"workspace", coverage.workspace},
          {"project", coverage.project},
          {"server", diagnosis.server},
          {"since_days", coverage.since_days},
          {"rows", entries(coverage.rows)},
          {"capture_coverage_problem", std::move(problem)},
          {"uncaptured", std::move(uncaptured)},
          {"identity", diagnosis.identity ? record::to_json(*diagnosis.identity) : nullptr},
          {"auth_posture", auth_posture(diagnosis)},
          {"native_memory", entries(diagnosis.native_memories)},
          {"spool",
           {{"pending", diagnosis.waiting_events},
            {"oldest_age_ms", age_of(diagnosis.oldest_event_ms)},
            {"capacity", spool::most_entries}}},
          {"server_unreachable", !diagnosis.server_answers},
          {"plugins", entries(diagnosis.plugins)},
          {"connected", json::Array(diagnosis.connected.begin(), diagnosis.connected.end())},
          {"findings", to_json(diagnosis.findings)}};
}

void print(const Diagnosis& diagnosis, const Invocation& invocation) {
  if (diagnosis.server_answers) invocation.say("cli-doctor-server", {{"url", diagnosis.server}});
  if (!diagnosis.connected.empty())
    invocation.say("cli-doctor-connected",
                   {{"agents", fmt::to_string(fmt::join(diagnosis.connected, ", "))}});
  std::vector<std::string> counts;
  for (const Coverage::Row& row : diagnosis.coverage.rows)
    if (row.captured)
      counts.push_back(
          fmt::format("{} {}/{}", record::name(row.agent), row.local.total, *row.captured));
  if (!counts.empty())
    invocation.say("cli-doctor-coverage", {{"project", diagnosis.coverage.project},
                                           {"counts", fmt::to_string(fmt::join(counts, ", "))}});
  if (diagnosis.server_answers && diagnosis.coverage.problem)
    invocation.say("cli-doctor-coverage-unknown", {{"reason", *diagnosis.coverage.problem}});
  for (const NativeMemory& memory : diagnosis.native_memories)
    invocation.say(
        "cli-doctor-native-memory",
        {{"agent", record::name(memory.agent)},
         {"path", display_path(memory.path)},
         {"count", memory.file_count},
         {"status", text::replace_all(std::string(record::name(memory.status)), " ", "-")}});
  for (const Finding& finding : diagnosis.findings) finding.print();
}

// Without a configuration nothing else works, and it is the first thing that people break.
Diagnosis without_configuration(const std::exception& error, const Invocation& invocation) {
  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  findings.problem("configuration-broken", {{"reason", describe(error)}});
  return {.findings = std::move(findings.all)};
}

Diagnosis examine(const DoctorArgs& args, Invocation& invocation) {
  const GlobalOptions& globals = invocation.globals;
  try {
    invocation.config = load_config(globals.config, globals.data_dir, invocation.env);
  } catch (const std::exception& error) {
    return without_configuration(error, invocation);
  }
  invocation.localizer = Localizer(globals.language.value_or(invocation.config.language));
  return diagnose(invocation, {args.workspace, args.project, args.since_days});
}

int run(const DoctorArgs& args, Invocation& invocation) {
  const Diagnosis diagnosis = examine(args, invocation);
  if (args.json)
    invocation.print_json(to_json(diagnosis));
  else
    print(diagnosis, invocation);
  return 0;
}

}  // namespace

Command doctor_command() {
  return Command::of<DoctorArgs>(
             "doctor", run,
             {option<&DoctorArgs::workspace>("workspace"), option<&DoctorArgs::project>("project"),
              option<&DoctorArgs::since_days>("since_days"), flag<&DoctorArgs::json>("json")})
      .needs(Preparation::none);
}

}  // namespace orvane::cli
