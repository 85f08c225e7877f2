// What links write to name a page: "notes/plan", "api:notes/plan", "web/api:notes/plan".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane {

struct LinkTarget {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::string page{};

  // Takes every text: what names no project before a colon is all page, web addresses too.
  // "_global" is the project of that name in the workspace "default".
  static LinkTarget parse(std::string_view text);
};

// "https://...", "mailto:...": leads out of the wiki.
bool is_web_address(std::string_view text);

// "api" or "web/api", exactly so: without blanks, each part a name.
bool is_link_scope(std::string_view text);

}  // namespace orvane
