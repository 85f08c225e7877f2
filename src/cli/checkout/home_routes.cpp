/*
 * Turns the routes in the home's marker into the text of a marker for one directory. marker_for
 * looks for signs of routes, parses the file and asks lines_for, which checks every route, also
 * those that don't match, before it chooses one. The chosen route becomes marker lines that are
 * put before the home's own text, where they win over the same keys further down. A Mistake thrown
 * at any depth, or an error of the parser, ends in marker_for as the `unusable` text.
 */
#include "cli/checkout/home_routes.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <stdexcept>

#include "base/files.h"
#include "base/text.h"
#include "base/toml.h"

namespace orvane::cli::home_routes {
namespace {

namespace fs = std::filesystem;

// Counts the routes by identity and by path together.
constexpr std::size_t most_routes = 64;

// Nobody reads why: the whole file is refused.
class Mistake : public std::runtime_error {
 public:
  Mistake() : std::runtime_error("a route can't be used") {}
};

// Such a name has no quote, backslash or line break, so lines_of can put it between quotes without
// escaping.
bool is_name(std::string_view text) {
  const auto is_plain = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  return !text.empty() && text.size() <= 512 && is_plain(text.front()) &&
         std::ranges::all_of(text, [&](char c) { return is_plain(c) || c == '.' || c == '_' || c == '-'; });
}

// As the lines of a marker file. What the home's own marker says beside them holds for them as well, but for the project.
std::string lines_of(const json::Value& route) {
  constexpr std::array known = {"route_workspace", "route_project", "route_identity_style", "route_aliases"};
  if (!route.is_object()) throw Mistake();
  // An unknown key is refused, not skipped: a mistyped `route_projekt` would otherwise go
  // unnoticed.
  for (const auto& member : route.get_object())
    if (std::ranges::count(known, member.key()) == 0) throw Mistake();
  const std::string_view workspace = json::text_of(route, "route_workspace"), project = json::text_of(route, "route_project"),
                         style = json::text_of(route, "route_identity_style");
  // A missing style is allowed, an empty one is not, and the text alone can't tell them apart.
  const bool has_style = json::find(route, "route_identity_style") != nullptr;
  if (!is_name(workspace) || !is_name(project) || (has_style && style != "path" && style != "host_path")) throw Mistake();
  // The empty strategy and identity are there to hide those of the home's marker, which follow
  // further down and must not apply to a routed checkout.
  std::string lines = fmt::format("workspace = \"{}\"\nproject = \"{}\"\nproject_strategy = \"\"\nidentity = \"\"\nidentity_style = \"{}\"\n",
                                  workspace, project, style);
  if (const json::Value* aliases = json::find(route, "route_aliases")) lines += fmt::format("aliases = {}\n", json::write(*aliases));
  return lines;
}

fs::path folder_of(std::string_view selector, const fs::path& home) {
  const bool is_below_home = selector.starts_with("~/");
  if (!is_below_home && !selector.starts_with('/')) throw Mistake();
  const fs::path folder = files::normalize(is_below_home ? home / selector.substr(2) : fs::path(selector));
  // After normalizing, "~/../bo" would lie outside the home although it is written as if below it.
  // The root folder is refused because it would take in every directory.
  if (folder == folder.root_path() || (is_below_home && !files::is_within(folder, home))) throw Mistake();
  return folder;
}

const json::Object& table(const json::Object& routes, std::string_view name) {
  // Static, because a reference to it is returned where the table is missing.
  static const json::Object none;
  const json::Value* found = routes.if_contains(name);
  if (found && !found->is_object()) throw Mistake();
  return found ? found->get_object() : none;
}

std::optional<std::string> lines_for(const json::Object& routes, const fs::path& home, const fs::path& directory,
                                     const std::optional<RepositoryIdentity>& repository) {
  const json::Object &identities = table(routes, "identity"), &folders = table(routes, "path");
  // Each kind that is there counts as 1. With `path` and `folder` the size is 2 but only 1 is
  // known, so the routes are refused.
  const std::size_t known_kinds = routes.contains("identity") + routes.contains("path");
  if (routes.size() > known_kinds || identities.size() + folders.size() > most_routes) throw Mistake();
  std::optional<std::string> by_identity, by_folder;
  for (const auto& route : identities) {
    const std::string lines = lines_of(route.value());
    const auto identity = accept_identity(route.key(), record::name(IdentitySource::git_remote));
    // The key must be written just as accept_identity would give it back: "Git.example/acme/x" is
    // refused instead of being matched in lower case.
    if (!identity || identity->text != route.key()) throw Mistake();
    if (repository == identity) by_identity = lines;
  }
  std::vector<fs::path> known;
  std::size_t longest = 0;
  for (const auto& route : folders) {
    const std::string lines = lines_of(route.value());
    const fs::path folder = folder_of(route.key(), home);
    // Compared after normalizing, so "~/src" and "~/a/../src" are the same folder twice, and
    // neither could be preferred.
    if (std::ranges::count(known, folder) > 0) throw Mistake();
    known.push_back(folder);
    // Folders that hold the same directory lie within one another, so the longest path is the
    // innermost. For /home/ana/src/lib/deep, /home/ana/src/lib with 17 characters beats
    // /home/ana/src with 13, in whatever order they come.
    if (!files::is_within(directory, folder) || folder.native().size() < longest) continue;
    longest = folder.native().size();
    by_folder = lines;
  }
  // The repository's identity counts more than its place, however deep the folder's route is.
  return by_identity ? by_identity : by_folder;
}

}  // namespace

std::optional<std::string> marker_for(std::string_view home_marker, const fs::path& home, const fs::path& directory,
                                      const std::optional<RepositoryIdentity>& repository) {
  // A look at the lines comes before parsing, so a home marker without routes gives nothing here,
  // even if it is no valid TOML. A stray `route_` key outside [routes] counts as a sign too and is
  // then refused below.
  const auto says = [](std::string_view line) {
    line = text::trim(line);
    return line.starts_with("[routes") || line.starts_with("routes") || line.starts_with("route_");
  };
  if (!std::ranges::any_of(text::split(home_marker, '\n'), says)) return std::nullopt;
  try {
    const json::Object settings = toml::parse(home_marker);
    const json::Value* routes = settings.if_contains("routes");
    if (!routes || !routes->is_object()) throw Mistake();
    const auto lines = lines_for(routes->get_object(), files::normalize(home), directory, repository);
    return lines ? std::optional(*lines + std::string(home_marker)) : std::nullopt;
  } catch (const std::exception&) {
    // This holds for whatever directory was asked, since a broken route might have been meant for
    // it.
    return std::string(unusable);
  }
}

}  // namespace orvane::cli::home_routes
