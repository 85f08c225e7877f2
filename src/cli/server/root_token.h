// The token that this machine's own server asks everybody for. `orvane init` makes one for a new
// installation, and `orvane auth enable` for one that did without.
#pragma once

#include <filesystem>
#include <string>

#include "core/settings.h"

namespace orvane::cli {

// So many bytes that nobody can guess, in hexadecimal digits.
std::string new_secret(std::size_t bytes = 32);

struct RootToken {
  std::filesystem::path file;
  std::string token;
  bool is_new;

  // The value for `[auth].bearer_token_file`.
  std::string setting(const std::filesystem::path& data_dir) const;
};

// The one in the configured file, else in <data>/auth-tokens/default, unless that is the token of a
// server profile. Makes one where there is none.
RootToken provide_root_token(const Config& config);

}  // namespace orvane::cli
