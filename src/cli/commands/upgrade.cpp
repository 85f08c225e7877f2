#include "cli/commands/upgrade.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/byte_size.h"
#include "base/child_process.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "base/uuid.h"
#include "cli/agents/installed_plugin.h"
#include "cli/commands/install_hooks.h"
#include "cli/doctor/servers.h"
#include "cli/line/progress.h"
#include "cli/serve/container.h"
#include "cli/server/release.h"
#include "cli/server/serve_lock.h"
#include "cli/server/user_service.h"
#include "cli/settings/config.h"
#include "core/project_address.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr log::Target log_upgrade{"orvane_cli::commands::upgrade"};

struct UpgradeArgs {
  std::optional<std::string> version;
  bool force = false;
};

// --- May it replace itself? ----------------------------------------------------------------------

bool is_packaged(const fs::path& program) {
  static constexpr std::string_view folders[] = {"/opt/homebrew",
                                                 "/home/linuxbrew/.linuxbrew",
                                                 "/usr/local/Cellar",
                                                 "/usr/bin",
                                                 "/bin",
                                                 "/sbin",
                                                 "/usr/sbin",
                                                 "/nix/store"};
  return std::ranges::any_of(
             folders, [&](std::string_view folder) { return files::is_within(program, folder); }) ||
         std::ranges::find(program, fs::path("Cellar")) != program.end();
}

void check_place(const fs::path& program, const ProcessEnv& env) {
  const std::string shown = display_path(program);
  if (in_container(env))
    throw ConfigError(
        "refusing to self-upgrade inside a container; run `orvane upgrade` on the host Docker wrapper, or replace the "
        "image with `docker pull`");
  if (is_packaged(program))
    throw ConfigError(
        "refusing to self-upgrade a package-managed install at {}; use your package manager (Homebrew, AUR, apt, …) "
        "instead",
        shown);
  const std::string probe = ".orvane-upgrade-write-probe";
  try {
    const files::Directory folder(program.parent_path());
    folder.remove(probe);
    folder.write_new(probe, "", fs::perms(0600));
    folder.remove(probe);
  } catch (const std::exception&) {
    throw ConfigError(
        "refusing to self-upgrade: {} is not writable by this user; install under ~/.local (or another user-owned "
        "prefix) and re-run",
        shown);
  }
}

// --- Replacing it --------------------------------------------------------------------------------

// It may be made for another system, or for a newer one. Better to learn that now.
void check_runs(const fs::path& program) {
  const Finished finished = run_program({program, "--version"}, {.time = 30s});
  if (finished.status != 0 || !finished.output.starts_with("orvane "))
    throw std::runtime_error(fmt::format(
        "the new program does not run here ({}); the old one stays", text::trim(finished.errors)));
}

void replace_program(const std::string& tag, const std::string& base, const fs::path& program,
                     const Invocation& invocation) {
  const fs::path fresh = program.native() + ".new";
  Progress progress;
  invocation.say("cli-upgrade-downloading-asset-tag",
                 {{"value0", std::string(release::asset())}, {"value1", tag}});
  release::Releases(base).fetch(tag, fresh, [&](std::uint64_t bytes) {
    if (progress.is_due())
      progress.show(invocation.localizer.text("cli-download-received",
                                              {{"size", short_byte_size_text(bytes)}}));
  });
  progress.clear();
  invocation.say("cli-upgrade-checksum-ok");
  try {
    fs::permissions(fresh, fs::status(program).permissions());
    check_runs(fresh);
    invocation.say("cli-upgrade-replacing", {{"value0", display_path(program)}});
    // In one step: whoever starts the program meanwhile gets the old or the new one, and what runs
    // goes on.
    in_context(
        [&] {
          return fmt::format("renaming {} -> {}", display_path(fresh), display_path(program));
        },
        [&] { fs::rename(fresh, program); });
  } catch (...) {
    std::error_code ignored;
    fs::remove(fresh, ignored);
    throw;
  }
  files::Directory(program.parent_path()).flush();
}

void refresh_hooks(const fs::path& program, const Invocation& invocation) {
  std::vector<std::string> words = {program, "--data-dir", invocation.config.data_dir};
  if (invocation.globals.config)
    words.insert(words.end(), {"--config", *invocation.globals.config});
  words.emplace_back("upgrade-refresh-hooks");
  const Finished finished = run_program(words, {.time = 5min});
  write_stdout(finished.output);
  std::fputs(finished.errors.c_str(), stderr);
  if (finished.status == 0) return;
  std::vector<std::string> quoted;
  for (const std::string& word : words) quoted.push_back(text::shell_quoted(word));
  throw std::runtime_error(fmt::format(
      "the new binary was installed, but its hook refresh exited with exit code: {}; run `{}`",
      finished.status, fmt::join(quoted, " ")));
}

void tell_of_plugins(const Invocation& invocation) {
  for (const agents::InstalledPlugin& plugin : agents::installed_plugins(invocation.env))
    invocation.say(
        plugin.agent == AgentKind::codex ? "cli-upgrade-codex-plugin" : "cli-upgrade-claude-plugin",
        {{"value0", std::string(agents::plugin_id)}});
}

int run(const UpgradeArgs& args, Invocation& invocation) {
  const fs::path program = fs::canonical(program_path());
  check_place(program, invocation.env);
  const std::string base(
      text::trim(invocation.config.release_base_url.value_or(std::string(project_releases))));
  if (base.empty())
    throw ConfigError("{}", invocation.localizer.text("cli-upgrade-nothing-published"));
  const std::string tag =
      args.version ? release::tag_of(*args.version) : release::Releases(base).latest();
  if (!args.force && release::is_running_version(tag)) {
    invocation.say("cli-upgrade-already-up-to-date-current",
                   {{"value0", std::string(ORVANE_VERSION)}});
    tell_of_plugins(invocation);
    return 0;
  }
  if (release::asset().empty())
    throw ConfigError(
        "{}", invocation.localizer.text("cli-upgrade-no-github-release-asset-for-this-os-arch"));
  replace_program(tag, base, program, invocation);
  refresh_hooks(program, invocation);
  tell_of_plugins(invocation);
  if (!is_this_machine(invocation.config.server_url))
    invocation.note("cli-upgrade-remote-server",
                    {{"value0", redact_url(invocation.config.server_url)}});
  invocation.say("cli-upgrade-upgraded-to-tag", {{"value0", tag}});
  log_upgrade.info("native upgrade complete", {{"tag", tag}, {"path", display_path(program)}});
  return 0;
}

// --- What the new program does -------------------------------------------------------------------

struct RefreshArgs {};

// The former program runs on as its server until somebody ends it, and the new hooks would speak to
// that.
void restart_server(const Invocation& invocation) {
  const Config& config = invocation.config;
  const UserService service(invocation.env);
  if (service.has_manager() && service.unit() == UserService::Unit::ours &&
      !service.serves_other_data(config.data_dir)) {
    constexpr bool is_up_to_date = false;
    service.install(files::read(service.path()), is_up_to_date);  // as its user has chosen it
    return invocation.say("cli-upgrade-restarted-server");
  }
  if (is_served(config.data_dir))
    invocation.say("cli-upgrade-restart-server", {{"command", start_command(invocation)}});
}

int refresh(const RefreshArgs&, Invocation& invocation) {
  const int failed = refresh_installed_hooks(invocation);
  restart_server(invocation);
  return failed > 0 ? 1 : 0;
}

}  // namespace

Command upgrade_command() {
  return Command::of<UpgradeArgs>(
      "upgrade", run,
      {option<&UpgradeArgs::version>("version"), flag<&UpgradeArgs::force>("force")});
}

Command upgrade_refresh_hooks_command() {
  return Command::of<RefreshArgs>("upgrade-refresh-hooks", refresh).hidden();
}

}  // namespace orvane::cli
