/*
 * Writes the doctor's diagnosis as JSON, without changing it. `to_json` fills one object: lists go
 * through `entries`, which picks the `entry` overload by the type of its elements, while types
 * with a record table are left to `record::to_json`. Optional values pass through `or_null`, so
 * that a reader finds the key with null where nothing is known. The one key that can be absent is
 * "data_dir_shared".
 */
#include "base/terminal.h"
#include "cli/doctor/diagnosis.h"
#include "cli/settings/auth_posture.h"

namespace orvane::cli {
namespace {

// Keeps unknown apart from no: an empty optional gives null, one that holds false gives false, and
// one that holds 0 gives 0.
template <class T>
json::Value or_null(const std::optional<T>& value) {
  return value ? json::Value(*value) : json::Value();
}
// Paths are shown as elsewhere in the doctor's output, through `display_path`. A specialization
// like this must stand before the first use of `or_null` with its type.
template <>
json::Value or_null(const std::optional<std::filesystem::path>& path) {
  return path ? json::Value(display_path(*path)) : json::Value();
}
// Trust has a conversion of its own, which the general template wouldn't call.
template <>
json::Value or_null(const std::optional<agents::CodexHookTrust>& trust) {
  return trust ? agents::to_json(*trust) : json::Value();
}

// The local counts are always numbers, but the three values about capture may be null, when they
// couldn't be determined.
json::Value entry(const Coverage::Row& row) {
  return {{"agent", record::name(row.agent)},
          {"local_total", row.local.total},
          {"local_recent", row.local.recent},
          {"captured", or_null(row.captured)},
          {"uncaptured", or_null(row.is_uncaptured)},
          {"mixed_capture_sessions", or_null(row.mixed_capture_sessions)}};
}

json::Value entry(const NativeMemory& memory) {
  return {{"agent", record::name(memory.agent)},
          {"path", display_path(memory.path)},
          {"file_count", memory.file_count},
          {"status", record::name(memory.status)}};
}

// The plugin's version and that of this program stand side by side, so that a reader can compare
// them; only the plugin's may be null.
json::Value entry(const PluginCheck& check) {
  return {{"harness", record::name(check.plugin.agent)},
          {"version", or_null(check.plugin.version)},
          {"enabled", check.plugin.is_enabled},
          {"binary_version", ORVANE_VERSION},
          {"settings_hooks", or_null(check.settings_hooks)},
          {"installed_skills", or_null(check.installed_skills)},
          {"settings_mcp", or_null(check.settings_mcp)},
          {"hooks_disabled_by", or_null(check.hooks_disabled_by)},
          {"hook_trust", or_null(check.hook_trust)}};
}

// An empty agent means that the finding belongs to none in particular, and becomes null rather
// than an empty text.
json::Value entry(const Finding& finding) {
  return {{"name", finding.name},
          {"weight", finding.weight == Finding::Weight::problem ? "problem" : "hint"},
          {"agent", finding.agent.empty() ? json::Value() : json::Value(finding.agent)},
          {"text", finding.text},
          {"advice", finding.advice}};
}

// Keeps the order of the vector, and gives an empty array, not null, when there is nothing. A new
// element type needs an `entry` overload of its own.
template <class T>
json::Array entries(const std::vector<T>& all) {
  json::Array list;
  for (const T& one : all) list.push_back(entry(one));
  return list;
}

// Without an identity nothing can be said, hence null. Otherwise any level but anonymous counts as
// having a token, and the posture follows from that together with the server's address.
json::Value auth_posture(const Diagnosis& diagnosis) {
  if (!diagnosis.identity) return nullptr;
  const bool has_token = diagnosis.identity->level != AuthLevel::anonymous;
  return json::Value(record::name(auth_posture_of(has_token, diagnosis.server)));
}

// {key: text}, or null.
json::Value reason(std::string_view key, const std::optional<std::string>& text) {
  // With the key "reason" and the text "timeout" this gives {"reason": "timeout"}. The key differs
  // between callers, so it is a parameter.
  return text ? json::Value(json::Object{{key, *text}}) : json::Value();
}

}  // namespace

// Both fields are required. The table is built at the first call and then shared, so the reference
// stays valid.
const record::Table& SharedDirectory::table() {
  using S = SharedDirectory;
  static const auto table =
      record::Table::of<S>("SharedDirectory", {
                                                  record::required<&S::path>("path"),
                                                  record::required<&S::mode>("mode"),
                                              });
  return table;
}

// The findings alone, in the same form that the full report has under "findings".
json::Value to_json(const std::vector<Finding>& findings) {
  return entries(findings);
}

json::Value to_json(const Diagnosis& diagnosis) {
  const Coverage& coverage = diagnosis.coverage;
  // Names only the agents known to be uncaptured: of three rows with true, false and no value,
  // just the first gets in. The rows themselves still tell the last two apart.
  json::Array uncaptured;
  for (const Coverage::Row& row : coverage.rows)
    if (row.is_uncaptured.value_or(false)) uncaptured.emplace_back(record::name(row.agent));
  // Makes an optional text of the flag, so that `reason` can treat it like the coverage problem: a
  // broken marker gives {"classification": "settings_marker_invalid"}, a sound one null.
  const std::optional<std::string> marker_problem =
      diagnosis.is_marker_broken ? std::optional("settings_marker_invalid") : std::nullopt;
  json::Object report = {{"workspace", coverage.workspace},
                         {"project", coverage.project},
                         {"server", diagnosis.server},
                         {"since_days", coverage.since_days},
                         {"rows", entries(coverage.rows)},
                         {"capture_coverage_problem", reason("reason", coverage.problem)},
                         {"uncaptured", std::move(uncaptured)},
                         {"marker_capture_problem", reason("classification", marker_problem)},
                         {"capture_owner_active", diagnosis.has_capture_owner},
                         {"identity", record::to_json(diagnosis.identity)},
                         {"auth_posture", auth_posture(diagnosis)},
                         {"project_coordinate", record::to_json(coverage.coordinate)},
                         {"native_memory", entries(diagnosis.native_memories)},
                         {"spool", record::to_json(diagnosis.spool)}};
  // Added only when there is something to tell, so readers must test for the key and not for null.
  if (diagnosis.shared_directory)
    report["data_dir_shared"] = record::to_json(*diagnosis.shared_directory);
  // Turned around from the diagnosis: true here means that the server gave no answer.
  report["server_unreachable"] = !diagnosis.server_answers;
  report["codex_hooks"] = or_null(diagnosis.codex_hooks);
  report["agentmemory_residue"] = record::to_json(diagnosis.agentmemory);
  report["plugins"] = entries(diagnosis.plugins);
  report["muse"] = record::to_json(diagnosis.muse);
  report["hermes"] = record::to_json(diagnosis.hermes);
  report["connected"] = json::Array(diagnosis.connected.begin(), diagnosis.connected.end());
  report["findings"] = entries(diagnosis.findings);
  return report;
}

}  // namespace orvane::cli
