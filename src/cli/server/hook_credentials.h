// The token that hooks and the MCP bridge send, kept where no command line or agent configuration
// shows it:
//
//   <data>/auth-token    the token itself
//   <data>/auth-header   the same as a header line, for `curl -H @<file>`
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace orvane::cli {

std::filesystem::path hook_token_path(const std::filesystem::path& data_dir);
std::optional<std::string> read_hook_token(const std::filesystem::path& data_dir);

// Both files hold the new token afterwards, or what they held before.
void write_hook_credentials(const std::filesystem::path& data_dir, std::string_view token);

void remove_hook_credentials(const std::filesystem::path& data_dir);

}  // namespace orvane::cli
