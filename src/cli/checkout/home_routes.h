// Where the user's own ~/.orvane.toml sends the work in checkouts that have no marker file of their own:
//
//   [routes.path."~/src/app"]           [routes.identity."git.example/acme/depot"]
//   route_workspace = "work"            route_workspace = "work"
//   route_project = "customer"          route_project = "customer"
//
// A mistake in one of them makes all unusable: a customer's work must not end up anywhere else.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "core/repository_identity.h"

namespace orvane::cli::home_routes {

// The text of a marker file that leads nowhere: with it, nothing is sent.
constexpr std::string_view unusable = "aliases = unusable\n";

// What the file would say if it was the marker of the directory's checkout. Nothing where no route leads from there.
std::optional<std::string> marker_for(std::string_view home_marker, const std::filesystem::path& home,
                                      const std::filesystem::path& directory,
                                      const std::optional<RepositoryIdentity>& repository);

}  // namespace orvane::cli::home_routes
