#include "cli/hook/config.h"

#include "base/files.h"
#include "base/user_directories.h"
#include "cli/checkout/marker.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

// What a session holds is for one server, also while a slip elsewhere in the file keeps it from
// being read.
std::optional<std::string> chosen_server(const std::filesystem::path& file, const ProcessEnv& env) {
  if (auto url = env.text("ORVANE_SERVER_URL")) return url;
  const std::string settings = files::read_trimmed(file).value_or("");
  if (auto url = marker::quoted(settings, "server_url")) return url;
  return local_url_for_bind(
      env.text("ORVANE_BIND").value_or(marker::quoted(settings, "bind").value_or("")));
}

}  // namespace

Config config_for_hooks(const Invocation& invocation) {
  const ProcessEnv& env = invocation.env;
  // Agents start hooks in the checkout: events and tokens must not be left there.
  auto data_dir =
      invocation.globals.data_dir ? invocation.globals.data_dir : env.path("ORVANE_DATA_DIR");
  if (data_dir && !data_dir->is_absolute()) {
    invocation.note("cli-hook-relative-data-dir", {{"path", display_path(*data_dir)}});
    data_dir = default_data_dir(env);
  }
  try {
    return load_config(invocation.globals.config, data_dir, env);
  } catch (const std::exception&) {
    Config config;
    config.data_dir = files::absolutize(data_dir ? *data_dir : default_data_dir(env));
    config.server_url =
        chosen_server(invocation.globals.config.value_or(config.data_dir / "config.toml"), env)
            .value_or(config.server_url);
    return config;
  }
}

}  // namespace orvane::cli
