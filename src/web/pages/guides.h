// The guides for people and agents: docs/ of the repository, built in.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::web {

struct Guide {
  std::string_view name;      // "agents", for docs/agents.md
  std::string_view category;  // names a message: web-guides-<category>
  std::string title;
  std::string summary;  // its first sentence
  std::string_view text;
};

// In the order in which a newcomer needs them.
const std::vector<Guide>& guides();
const Guide* find_guide(std::string_view name);
// Those that have every word somewhere, in any letter case.
std::vector<const Guide*> search_guides(std::string_view words);

}  // namespace orvane::web
