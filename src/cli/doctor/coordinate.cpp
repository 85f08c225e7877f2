/*
 * Works out to which project a directory belongs, first from this machine alone and then with the
 * server's view added. coordinate_here judges the checkout's marker, notes who names the project
 * and keeps the repository's identity. ask_coordinate has to come after it, because it sends that
 * identity and its style along with the names. Trouble on either side mostly ends up as a status
 * or a message in the Coordinate, so that it can be shown with the rest.
 */
#include "cli/doctor/coordinate.h"

#include <algorithm>
#include <array>

#include "base/error.h"
#include "base/toml.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/checkout_rules.h"
#include "cli/checkout/event_project.h"
#include "cli/server/client.h"
#include "core/sanitize.h"

namespace orvane::cli {
namespace {

// Whether TOML has the same names as the hooks, which read line by line.
bool is_read_alike(const std::string& marker, const json::Value& toml) {
  // For each key both readers must find the same string, or neither may find anything. `project =
  // "a"` passes if the line reader sees `a` too; `project = 5` doesn't, because TOML has a value
  // there that is no string.
  return std::ranges::all_of(
      std::array{"workspace", "project", "project_strategy", "identity", "identity_style"},
      [&](std::string_view key) {
        const json::Value* value = json::find(toml, key);
        const auto read = marker::quoted(marker, key);
        return value ? value->is_string() && read == std::string_view(value->get_string()) : !read;
      });
}

// The order of the tests decides which status wins. The variable comes before the files are looked
// at, and text that can't be read or parsed is sorted out before the two readings are compared.
MarkerStatus status_of_marker(const std::filesystem::path& directory, const ProcessEnv& env) {
  if (env.flag("ORVANE_IGNORE_MARKER")) return MarkerStatus::ignored;
  const CheckoutRules rules(directory, env);
  const auto& marker = rules.own_marker();
  if (!marker) return MarkerStatus::absent;
  if (!marker->text) return MarkerStatus::unreadable;
  try {
    if (!is_read_alike(*marker->text, toml::parse(*marker->text))) return MarkerStatus::conflicting;
  } catch (const toml::ParseError&) {
    return MarkerStatus::invalid;
  }
  // Even a marker that both readers agree on may name no project, and then it counts as absent.
  return marker_of_checkout(directory, env) ? MarkerStatus::valid : MarkerStatus::absent;
}

// An empty result means that there is nothing to tell, as for a valid or absent marker;
// coordinate_here adds no message then.
std::string_view message_of(MarkerStatus status) {
  switch (status) {
    case MarkerStatus::ignored:
      return "marker ignored by configuration";
    case MarkerStatus::invalid:
      return "invalid marker TOML; marker routing was ignored";
    case MarkerStatus::unreadable:
      return "unreadable marker; marker routing was ignored";
    case MarkerStatus::conflicting:
      return "conflicting marker settings; marker routing was ignored";
    default:
      return {};
  }
}

// Makes a missing name an absent field, where it would otherwise be an empty text.
std::optional<std::string> unless_empty(std::string text) {
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

}  // namespace

// The value of the argument isn't used; its type alone picks the overload. A new status needs its
// entry here as well.
const record::Names& names_of(MarkerStatus) {
  using enum MarkerStatus;
  static const record::Names names("MarkerStatus", {{absent, "absent"},
                                                    {valid, "valid"},
                                                    {invalid, "invalid"},
                                                    {unreadable, "unreadable"},
                                                    {conflicting, "conflicting"},
                                                    {ignored, "ignored"}});
  return names;
}

const record::Table& Coordinate::Local::table() {
  using L = Local;
  static const auto table = record::Table::of<L>(
      "LocalCoordinate", {
                             record::optional<&L::marker_status>("marker_status"),
                             record::required<&L::scope_source>("scope_source"),
                             record::optional<&L::identity_source>("identity_source"),
                             record::optional<&L::identity_style>("identity_style"),
                             record::optional<&L::canonical_candidate>("canonical_candidate"),
                             record::optional<&L::legacy_candidate>("legacy_candidate"),
                             record::required<&L::messages>("messages"),
                         });
  return table;
}

const record::Table& Coordinate::table() {
  using C = Coordinate;
  static const auto table = record::Table::of<C>(
      "ProjectCoordinate", {
                               record::required<&C::local>("local"),
                               record::optional<&C::server>("server"),
                               record::optional<&C::server_problem>("server_problem"),
                           });
  return table;
}

Coordinate coordinate_here(const CoverageQuestion& question, const ProcessEnv& env) {
  Coordinate coordinate;
  Coordinate::Local& local = coordinate.local;
  const auto directory = working_directory(env);
  // With both names given the directory has no say. The marker's status and the identity stay
  // unset, so ask_coordinate later sends the two names alone.
  if (question.workspace && question.project) {
    local.scope_source = "bypassed_explicit_scope";
    return coordinate;
  }
  if (!directory) {
    local.scope_source = "none";
    return coordinate;
  }
  const EventProject place = find_event_project(*directory, {}, env);
  // The first that applies wins: a project given by the caller is the `option` even if the
  // checkout names another. Next comes the checkout's project, whose source must be set whenever
  // the project is, then a bare identity, and last the directory.
  local.scope_source = question.project ? "option"
                       : place.project  ? *place.project_src
                       : place.identity ? "identity"
                                        : "directory";
  local.marker_status = status_of_marker(*directory, env);
  if (const std::string_view message = message_of(*local.marker_status); !message.empty())
    local.messages.emplace_back(message);
  local.identity_source = place.identity_src;
  local.identity_style = place.identity_style;
  // Where no identity was found, accept_identity gets empty texts. The candidates below are filled
  // in only if it returns one.
  coordinate.identity =
      accept_identity(place.identity.value_or(""), place.identity_src.value_or(""));
  if (coordinate.identity) {
    local.canonical_candidate = unless_empty(coordinate.identity->canonical_name());
    local.legacy_candidate = unless_empty(coordinate.identity->legacy_name());
  }
  return coordinate;
}

void ask_coordinate(Coordinate& coordinate, const std::string& workspace,
                    const std::string& project, ServerClient& server) {
  QueryPairs query = {{"workspace", workspace}, {"project", project}};
  if (coordinate.identity) {
    // The source and style go only together with an identity, since they merely describe it.
    query.push_back({"identity", coordinate.identity->text});
    query.push_back({"identity_source", std::string(record::name(coordinate.identity->source))});
    if (const auto& style = coordinate.local.identity_style)
      query.push_back({"identity_style", *style});
  }
  // A failure is kept as text and leaves `server` empty, so the caller can go on to its other
  // questions. The text is cleaned first, because server_problem is part of the record's table.
  try {
    coordinate.server = server.get_json<projects::Coordinate>("/admin/project-coordinate", query);
  } catch (const std::exception& error) {
    coordinate.server_problem = Sanitizer().clean(describe(error));
  }
}

}  // namespace orvane::cli
