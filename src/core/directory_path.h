// Directories of any operating system, as texts: agents report where they work, and the server may
// run elsewhere.
#pragma once

#include <string>
#include <string_view>

namespace orvane {

// Slashes in place of backslashes and none at the end. "C:\Work\" is "C:/Work".
std::string with_plain_slashes(std::string_view directory);

// Equal for the same directory: where the system ignores case, so does this.
std::string directory_key(std::string_view directory);

// Whether it can be the root of a checkout: neither the root of all nor a path with "." or ".." in
// it.
bool is_plain_directory(std::string_view directory);

// Whether somebody's home is called so, or what holds homes. It may be on another machine.
bool is_home(std::string_view directory);

// Whether `path` is the directory or something in it.
bool is_within(std::string_view path, std::string_view directory);

}  // namespace orvane
