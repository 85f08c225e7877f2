#include "cli/hook/capture_report.h"

#include "base/error.h"
#include "base/text.h"
#include "cli/checkout/checkout_rules.h"

namespace orvane::cli {
namespace {

using capture::Disposition;

json::Value scope_of(const CaptureCheck& check) {
  if (!check.has_directory) return nullptr;
  constexpr std::size_t most_bytes = 512;
  json::Value scope = record::to_json(check.event.project);
  for (auto& member : scope.get_object())
    if (member.value().is_string() && member.value().get_string().size() > most_bytes)
      member.value() = nullptr;
  return scope;
}

std::string_view scope_resolution(const CaptureCheck& check) {
  if (!check.has_directory) return "unavailable";
  const EventProject& project = check.event.project;
  if (project.workspace && project.project) return "explicit";
  return project.workspace || project.project_src == "marker" ? "partial" : "server-derived";
}

// Where the marker's patterns lead: "*.pem" means those beside it, and none in a folder below.
void add_ignored_places(json::Object& report, const CaptureCheck& check) {
  json::Value& places = report["ignore_paths"];
  places = json::Array();
  if (!check.event.marker) return;
  try {
    const capture::IgnorePolicy policy =
        read_ignore_policy(*check.event.marker, check.home.native());
    places = json::Array(policy.places().begin(), policy.places().end());
  } catch (const std::exception& error) {
    places = nullptr;
    report["ignore_paths_error"] = describe(error);
  }
}

}  // namespace

std::string capture_report(const CaptureCheck& check) {
  const auto* chosen =
      check.event.server ? std::get_if<ChosenServer>(&*check.event.server) : nullptr;
  const auto* refused =
      check.event.server ? std::get_if<RefusedServer>(&*check.event.server) : nullptr;
  const bool checkout_admits = !refused && (check.event.marker.has_value() || !check.needs_marker);
  const bool event_admits = check.event.record.disposition != Disposition::drop;
  std::string_view profile;
  if (chosen) profile = chosen->name;
  if (refused) profile = refused->name;

  json::Object report = {
      {"capture_mode", check.needs_marker ? "allowlist" : "denylist"},
      {"marker_present", check.event.marker.has_value()},
      {"admits_capture", checkout_admits && event_admits},
      {"policy_admits_capture", checkout_admits},
      {"event_admits_capture", event_admits},
      {"scope", scope_of(check)},
      {"scope_resolution", scope_resolution(check)},
  };
  for (const char* member :
       {"version", "policy_state", "tool_family", "path_count", "disposition", "extraction_state"})
    report[member] = record::to_json(check.event.record).at(member);
  add_ignored_places(report, check);
  report["server_profile"] = profile.empty() ? json::Value() : json::Value(profile);
  report["server_resolution"] = chosen    ? "marker"
                                : refused ? record::name(refused->reason)
                                          : "install-default";
  if (check.event.project.has_unusable_route())
    report["home_routes_error"] = "a [routes...] table of ~/.orvane.toml can't be used: nothing is sent until it is mended";
  if (check.has_other_owner) report["external_capture"] = true;
  return json::write(report) + "\n";
}

}  // namespace orvane::cli
