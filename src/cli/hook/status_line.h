// Antigravity tells its tokens only to the program that draws its status line. We take that program's place, and
// run the one that the user had before.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace orvane::cli {

// `input` is what the agent has written, `users_command` the user's own program for a shell, in Base64; both may
// be empty. Prints what that program prints, and returns its exit status.
int draw_status_line(std::string_view input, const std::string& users_command,
                     const std::filesystem::path& data_dir);

}  // namespace orvane::cli
