// The sign-in of a person at their organisation's identity provider, by which servers know them. It
// is kept in <data>/auth.json under "oidc", beside those for language models.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>

namespace orvane::cli {

// The token for servers; nothing when nobody has signed in. One that ends within a minute is
// renewed first. Where that fails it is returned as it is: the server's refusal tells more than any
// error here could. Renewing takes no longer than `patience`.
std::optional<std::string> stored_login_token(const std::filesystem::path& data_dir,
                                              std::chrono::milliseconds patience);

// The same as it was left, perhaps at its end: for callers who can't wait for a new one.
std::optional<std::string> last_login_token(const std::filesystem::path& data_dir);

}  // namespace orvane::cli
