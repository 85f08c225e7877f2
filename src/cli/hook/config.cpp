#include "cli/hook/config.h"

#include "base/files.h"
#include "base/user_directories.h"
#include "cli/config.h"

namespace orvane::cli {

Config config_for_hooks(const Invocation& invocation) {
  const ProcessEnv& env = invocation.env;
  // Agents start hooks in the checkout: events and tokens must not be left there.
  auto data_dir = invocation.globals.data_dir ? invocation.globals.data_dir : env.path("ORVANE_DATA_DIR");
  if (data_dir && !data_dir->is_absolute()) {
    invocation.note("cli-hook-relative-data-dir", {{"path", display_path(*data_dir)}});
    data_dir = default_data_dir(env);
  }
  try {
    return load_config(invocation.globals.config, data_dir, env);
  } catch (const std::exception&) {
    Config config;
    config.data_dir = files::absolutize(data_dir ? *data_dir : default_data_dir(env));
    config.server_url = env.text("ORVANE_SERVER_URL").value_or(config.server_url);
    return config;
  }
}

}  // namespace orvane::cli
