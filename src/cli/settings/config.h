// Loads the configuration: config.toml, over it the variables that begin with ORVANE_, over those
// what the command line says.
#pragma once

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "base/process_env.h"
#include "core/settings.h"

namespace orvane::cli {

// A setting that can't be used. The text is for whoever wrote it, and never shows a secret.
class ConfigError : public std::runtime_error {
 public:
  template <class... Values>
  explicit ConfigError(fmt::format_string<Values...> text, Values&&... values)
      : std::runtime_error(fmt::format(text, std::forward<Values>(values)...)) {}
};

// `file` and `data_dir` are those of the command line. Every hook event loads it, so it must stay
// quick.
Config load_config(const std::optional<std::filesystem::path>& file,
                   const std::optional<std::filesystem::path>& data_dir, const ProcessEnv& env);

// Whether the URL leads to this machine, and so to its own server.
bool is_this_machine(std::string_view server_url);

// Where this machine reaches a server that is bound to the address: "http://127.0.0.1:8080" for
// "0.0.0.0:8080". Nothing when there is no telling.
std::optional<std::string> local_url_for_bind(std::string_view bind);

}  // namespace orvane::cli
