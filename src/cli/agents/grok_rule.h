// Grok shows its model nothing of what hooks say before the first tool call. A rule file tells the
// model to ask for a pending handoff itself.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace orvane::cli::agents {

std::filesystem::path grok_rule_path(const std::filesystem::path& grok_home);
// Grok's home for its hooks file; nothing when that is no file that Grok would read.
std::optional<std::filesystem::path> grok_home_of_hooks(const std::filesystem::path& hooks_file);

std::string_view grok_rule();
bool is_own_grok_rule(const std::string& text);
// The rule, in the place of an older one of ours. Throws ConfigError for a rule of the user's own.
std::string with_grok_rule(const std::string& old);

}  // namespace orvane::cli::agents
