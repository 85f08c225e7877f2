// The names under which the profile knows what a project is built with.
#pragma once

#include <string_view>

namespace orvane {

constexpr std::string_view stack_tags[] = {
    "rust", "javascript", "typescript", "pnpm", "yarn", "bun",   "npm",    "deno", "python", "uv",  "poetry",
    "go",   "ruby",       "java",       "kotlin", "elixir", "php", "swift", "dart", "docker", "nix", "csharp",
};

}  // namespace orvane
