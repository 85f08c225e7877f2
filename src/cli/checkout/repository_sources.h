// What a repository says about itself: why it was changed, its README, documents, module headers
// and rules for agents. Nothing comes from outside the checkout, nothing that it keeps from the
// memory, and no document or code that git ignores; secrets are still in it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "knowledge/bootstrap/plan.h"

namespace orvane::cli {

struct SourceChoice {
  bool git = true;
  bool readme = true;
  bool docs = true;
  bool code = true;
  std::optional<std::int64_t> since{};  // seconds since the Unix epoch, for commits
  std::uint64_t most_bytes = 0;         // that anybody could use: more is counted, but not held
};

struct RepositorySources {
  // Of each kind the most telling ones last: new commits, and files near the top.
  std::vector<knowledge::BootstrapSource> sources;
  std::uint64_t collected = 0;
  std::uint64_t stayed = 0;  // files that may not leave, or can't be read
};

RepositorySources collect_sources(const std::filesystem::path& root, const SourceChoice& choice,
                                  const ProcessEnv& env);

// "180 days ago" or "2025-03-01", in seconds since the Unix epoch. Nothing for any other text.
std::optional<std::int64_t> parse_since(std::string_view text, std::int64_t now);

}  // namespace orvane::cli
