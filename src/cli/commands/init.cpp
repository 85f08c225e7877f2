#include "cli/commands/init.h"

#include <filesystem>
#include <optional>
#include <string>

#include "base/error.h"
#include "base/files.h"
#include "base/sqlite.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/toml_document.h"
#include "cli/commands/first_config.h"
#include "cli/line/invocation.h"
#include "cli/server/root_token.h"
#include "store/people/api_credentials.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct InitArgs {
  bool force = false;
};

// --- Secrets -------------------------------------------------------------------------------------

// Whether there is a key that only the old token pepper makes valid.
bool has_api_keys(const fs::path& database) {
  try {
    db::Connection connection(database, db::Connection::Mode::read_only);
    return api_credentials::any_valid(connection, now_micros());
  } catch (const db::Error&) {
    return false;  // the server has not made its tables yet, or will say what is wrong
  }
}

// --- The command ---------------------------------------------------------------------------------

void create_layout(const fs::path& data_dir) {
  in_context("creating data root " + display_path(data_dir),
             [&] { files::create_private_directories(data_dir); });
  for (const char* name : {"wiki", "raw", "db", "models"}) {
    in_context("creating " + display_path(data_dir / name),
               [&] { files::create_private_directories(data_dir / name); });
  }
}

int run_init(const InitArgs& args, Invocation& invocation) {
  const Config& config = invocation.config;
  const std::string path = display_path(config.file);
  const std::optional<std::string> old_text = files::read_if_exists(config.file);
  const fs::path database = config.data_dir / "db" / "memory.sqlite";
  const bool has_database = fs::exists(database);
  create_layout(config.data_dir);
  if (old_text && !args.force) {
    invocation.say("cli-init-kept-configuration", {{"path", path}});
    return 0;
  }

  // The new file takes away neither who may use the server nor where its memory lies.
  const json::Object old = toml::parse(old_text.value_or(""));
  const json::Value* old_auth = old.if_contains("auth");
  json::Value auth = old_auth ? *old_auth : json::Object();
  if (text::is_blank(json::text_of(auth, "token_pepper"))) {
    const std::string in_force = config.auth.token_pepper.value_or("");  // by the environment
    const bool is_new = text::is_blank(in_force);
    auth.as_object()["token_pepper"] = is_new ? new_secret() : in_force;
    if (is_new && has_database && !old_text && has_api_keys(database))
      invocation.say("cli-init-new-pepper", {{"path", path}});
  }
  const bool wants_root_token =
      config.auth.bearer_token_file || (!has_database && !config.auth.bearer_token);
  if (!old_text && wants_root_token) {
    const RootToken root = provide_root_token(config);
    if (root.is_new)
      invocation.say("cli-init-generated-root-token", {{"path", display_path(root.file)}});
    auth.as_object()["bearer_token_file"] = root.setting(config.data_dir);
  }

  toml::Document document(first_config(auth.as_object()));
  if (const json::Value* data_dir = old.if_contains("data_dir"))
    document.set({"data_dir"}, *data_dir);
  in_context("writing " + path, [&] {
    if (old_text) fs::permissions(config.file, fs::perms::owner_read | fs::perms::owner_write);
    files::replace(config.file, document.text());
  });
  invocation.say("cli-init-wrote-configuration", {{"path", path}});
  return 0;
}

}  // namespace

Command init_command() {
  return Command::of<InitArgs>("init", run_init, {flag<&InitArgs::force>("force")})
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
