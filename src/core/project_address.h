// Where the project and its releases live. The domain is one that nobody can have, until there is a
// public address.
#pragma once

#include <string_view>

namespace orvane {

constexpr std::string_view project_maker = "orvane";
constexpr std::string_view project_maker_url = "https://orvane.example";
constexpr std::string_view project_repository = "https://orvane.example/orvane";

// Below it lie "latest/tag" and "download/<tag>/<file>". Empty until something is published.
constexpr std::string_view project_releases = "";

}  // namespace orvane
