// Codex runs only the hooks that its user has trusted, and skips all others without a word.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "base/json.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {

// Which hooks are ours: those of a plugin, or those that stand in a file.
struct CodexPlugin {
  std::string id;
};
using CodexHookOwner = std::variant<CodexPlugin, std::filesystem::path>;

struct CodexHookTrust {
  std::vector<std::string> trusted;                          // events
  std::vector<std::pair<std::string, std::string>> skipped;  // events, and what Codex says of them

  bool operator==(const CodexHookTrust&) const = default;
};
json::Value to_json(const CodexHookTrust& trust);

// What the Codex on this machine says of the hooks that it would run in the directory. Null when it
// can't say in time, or there is none.
json::Value codex_hooks(const std::filesystem::path& directory, const std::string& program,
                        std::chrono::milliseconds patience);
// Our hooks in that. Nothing when there are none.
std::optional<CodexHookTrust> trust_in(const json::Value& answer, const CodexHookOwner& owner);

// Codex keeps in its config.toml which hooks are trusted, by their places in the hooks file.
struct CodexTrustKey {
  std::string now;
  std::string later;  // once our hooks are gone; empty for ours
};
std::vector<CodexTrustKey> codex_trust_keys(const std::filesystem::path& hooks_file,
                                            const std::string& hooks);
// The settings as they fit to the hooks file without ours: what its user trusts stays trusted.
WithoutEntries without_codex_trust(const std::string& settings,
                                   const std::vector<CodexTrustKey>& keys);

}  // namespace orvane::cli::agents
