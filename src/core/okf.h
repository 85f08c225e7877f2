// Our pages are concepts of an OKF bundle, a format in which other programs read them too. These
// are the keys that it wants in their frontmatter.
#pragma once

#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane::okf {

constexpr std::string_view version = "0.3";

// The type of the pages that sum up what one person did with an agent.
constexpr std::string_view session_summary = "Session Summary";

// Whether a bundle says it has an older version, or none.
bool is_older(std::string_view version);

// "Decision": what the page is, by its frontmatter or else by its folder.
std::string_view type_of(std::string_view path, const json::Value& frontmatter);

// Adds what is missing, and makes an object of any other value. Doing it again changes nothing.
void complete(json::Value& frontmatter, std::string_view path);

// `stale_after` takes no bare date from `expires_at`. Returns whether it did.
bool repair_stale_after(json::Value& frontmatter);

// When the content was made: the text of `generated.at`, which may be missing.
std::string_view generated_at(const json::Value& frontmatter);
void set_generated_at(json::Value& frontmatter, std::string_view time);
// For comparing what two pages say apart from when, and out of what, they were made.
json::Value without_generation(json::Value frontmatter);

// The frontmatter of a bundle's index.md: our version, and what people said of the bundle before.
json::Object index_frontmatter(const json::Value& present);

}  // namespace orvane::okf
