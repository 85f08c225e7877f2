// The names under which the profile knows what a project is built with.
#pragma once

#include <set>
#include <string_view>

namespace orvane {

constexpr std::string_view stack_tags[] = {
    "rust", "javascript", "typescript", "pnpm", "yarn", "bun",   "npm",    "deno", "python", "uv",  "poetry",
    "go",   "ruby",       "java",       "kotlin", "elixir", "php", "swift", "dart", "docker", "nix", "csharp",
};

// What the files that a text names are written in or built with: "see web/package.json" is javascript.
using StackTags = std::set<std::string_view>;
void add_stack_tags(StackTags& tags, std::string_view text);

}  // namespace orvane
