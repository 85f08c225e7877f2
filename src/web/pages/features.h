// What this server can do, how each of it is set up here, and what to do next.
#pragma once

#include <string>
#include <vector>

#include "web/frame/visit.h"

namespace orvane::web {

struct Feature {
  std::string id;
  std::string title;
  std::string state;
  std::string detail;
  std::string next_step;
  std::string guide;  // "features#<heading>", of docs/features.md
  static const record::Table& table();
};

// How the server is set up is shown to operators alone.
std::vector<Feature> features(const Visit& visit, const Localizer& texts);

}  // namespace orvane::web
