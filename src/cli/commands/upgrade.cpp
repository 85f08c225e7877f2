/*
 * Downloads a release, tries it out and puts it in the place of the running program. The old
 * program then starts the new one with a hidden command, so that hooks are refreshed and the
 * server is restarted by the new code. Containers, packaged installs, a version already running
 * and an earlier release are sorted out before the download. Until the replacement succeeds, a
 * failure leaves the old program in place; after it, a failed hook refresh is reported with the
 * command to repeat. Plug-ins are updated last.
 */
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

// A named version may be earlier than the running one. `force` installs the running version once
// more, but does not open the way to an earlier release.
struct UpgradeArgs {
  std::optional<std::string> version;
  bool force = false;
};

// --- May it replace itself? ----------------------------------------------------------------------

bool is_packaged(const fs::path& program) {
  // Besides these folders, any path with a part named exactly `Cellar` counts, wherever Homebrew
  // has its root. `/usr/local/bin` is not listed, so a program that really lies there may be
  // replaced. The path must have its links resolved, or a link from there into `Cellar` would
  // pass.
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

// Called before any request for a release, so a refusal costs no download.
void check_place(const fs::path& program, const ProcessEnv& env) {
  if (in_container(env))
    throw ConfigError(
        "refusing to self-upgrade inside a container; run `orvane upgrade` on the host Docker wrapper, or replace the "
        "image with `docker pull`");
  if (is_packaged(program))
    throw ConfigError(
        "refusing to self-upgrade a package-managed install at {}; use your package manager (Homebrew, AUR, apt, …) "
        "instead",
        display_path(program));
}

// Finds out by writing, since permission bits do not tell of a disk mounted read-only. A probe
// left by an interrupted run is removed first. Any failure counts as no, and `replace_program`
// then takes the way through the data directory.
bool may_write_into(const fs::path& place) {
  const std::string probe = ".orvane-upgrade-write-probe";
  try {
    const files::Directory folder(place);
    folder.remove(probe);
    folder.write_new(probe, "", fs::perms(0600));
    folder.remove(probe);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// --- Replacing it --------------------------------------------------------------------------------

// It may be made for another system, or for a newer one. Better to learn that now.
void check_runs(const fs::path& program) {
  // Exit code 0 is not enough: the output must begin with `orvane ` and its space, so another
  // program that accepts `--version` is turned down too. An exception from starting it is cleaned
  // up after by `replace_program`, like the one below.
  const Finished finished = run_program({program, "--version"}, {.time = 30s});
  if (finished.status != 0 || !finished.output.starts_with("orvane "))
    throw std::runtime_error(fmt::format(
        "the new program does not run here ({}); the old one stays", text::trim(finished.errors)));
}

// In one step: whoever starts the program meanwhile gets the old or the new one, and what runs goes on.
void put_in_place(const fs::path& fresh, const fs::path& program, const Invocation& invocation) {
  // In the same directory a rename stays within one file system, which makes it a single step. A
  // file downloaded to the data directory may lie on another one and goes the way below.
  if (fresh.parent_path() == program.parent_path()) {
    in_context([&] { return fmt::format("renaming {} -> {}", display_path(fresh), display_path(program)); },
               [&] { fs::rename(fresh, program); });
    return files::Directory(program.parent_path()).flush();
  }
  // As `sudo install` has put it there. Sudo asks for the password on the terminal.
  invocation.say("cli-upgrade-as-root", {{"path", display_path(program)}});
  // `install` copies to a name beside the program, such as `orvane.new`, and `mv` then renames it
  // there, so this way ends in a single step too. The paths come in as `$1` and `$2` and are not
  // pasted into the script, so blanks and quotes in them mean nothing to the shell. The second
  // `sh` in the call fills `$0`; without it the paths would shift by one.
  const std::string place = R"(install -m 755 "$1" "$2.new" && mv "$2.new" "$2")";
  std::string reason;
  try {
    const Finished finished = run_program({"sudo", "sh", "-c", place, "sh", fresh, program});
    if (finished.status == 0) return;
    reason = text::trim(finished.errors);
  } catch (const std::system_error& error) {
    // Reached if `sudo` could not be started at all. It ends in the same message as a refusal.
    reason = error.what();
  }
  throw ConfigError("{}", invocation.localizer.text("cli-upgrade-not-as-root", {{"path", display_path(program)}, {"reason", reason}}));
}

void replace_program(const std::string& tag, const std::string& base, const fs::path& program,
                     const Invocation& invocation) {
  const std::string name = program.filename().native() + ".new";
  // The download lands beside the program if that folder can be written to, otherwise in the data
  // directory, which may not exist yet. `put_in_place` reads from this location whether root is
  // needed.
  const bool is_ours = may_write_into(program.parent_path());
  if (!is_ours) fs::create_directories(invocation.config.data_dir);
  const fs::path fresh = (is_ours ? program.parent_path() : invocation.config.data_dir) / name;
  Progress progress;
  invocation.say("cli-upgrade-downloading-asset-tag",
                 {{"value0", std::string(release::asset())}, {"value1", tag}});
  // Comparing the checksum is left to `fetch`: as soon as it returns, the sum is reported as
  // correct below.
  release::Releases(base).fetch(tag, fresh, [&](std::uint64_t bytes) {
    if (progress.is_due())
      progress.show(invocation.localizer.text("cli-download-received",
                                              {{"size", short_byte_size_text(bytes)}}));
  });
  progress.clear();
  invocation.say("cli-upgrade-checksum-ok");
  std::error_code ignored;
  try {
    // The mode of the old program is copied before `check_runs`, which could not start a file
    // without the right to execute.
    fs::permissions(fresh, fs::status(program).permissions());
    check_runs(fresh);
    invocation.say("cli-upgrade-replacing", {{"value0", display_path(program)}});
    put_in_place(fresh, program, invocation);
  } catch (...) {
    // Whatever fails, the download goes and the exception travels on, while the old program has
    // not been moved.
    fs::remove(fresh, ignored);
    throw;
  }
  fs::remove(fresh, ignored);  // a copy, where it was put there as root
}

void refresh_hooks(const fs::path& program, const Invocation& invocation) {
  // The path now holds the new program, so the code that writes the hooks is the new one. Data
  // directory and configuration are handed on, or it would look in the default places.
  std::vector<std::string> words = {program, "--data-dir", invocation.config.data_dir};
  if (invocation.globals.config)
    words.insert(words.end(), {"--config", *invocation.globals.config});
  words.emplace_back("upgrade-refresh-hooks");
  const Finished finished = run_program(words, {.time = 5min});
  // The output is collected and passed on once the program has ended, each part to its own stream.
  write_stdout(finished.output);
  std::fputs(finished.errors.c_str(), stderr);
  if (finished.status == 0) return;
  // The program is already replaced at this point and is not put back. The message has the same
  // words quoted for a shell, so that the user can repeat just this step.
  std::vector<std::string> quoted;
  for (const std::string& word : words) quoted.push_back(text::shell_quoted(word));
  throw std::runtime_error(fmt::format(
      "the new binary was installed, but its hook refresh exited with exit code: {}; run `{}`",
      finished.status, fmt::join(quoted, " ")));
}

// Nothing in here can fail the upgrade.
void update_plugins(const Invocation& invocation) {
  const std::string id(agents::plugin_id);
  for (const agents::InstalledPlugin& plugin : agents::installed_plugins(invocation.env)) {
    // For Codex there is only a hint; no command is run.
    if (plugin.agent == AgentKind::codex) {
      invocation.say("cli-upgrade-codex-plugin", {{"value0", id}});
      continue;
    }
    invocation.say("cli-upgrade-claude-plugin");
    const std::vector<std::string> commands[] = {{"claude", "plugin", "marketplace", "update", "orvane"},
                                                 {"claude", "plugin", "update", id}};
    // The marketplace is updated first, since the plug-in is taken from it. If that fails, `break`
    // skips the plug-in. A bad exit becomes an exception, so both kinds of failure end in one
    // message; with blank error output, an exit of 3 reads as `exit code 3`.
    for (const std::vector<std::string>& command : commands) {
      const std::string shown = fmt::format("{}", fmt::join(command, " "));
      try {
        const Finished finished = run_program(command, {.time = 2min});
        if (finished.status != 0)
          throw std::runtime_error(text::is_blank(finished.errors) ? fmt::format("exit code {}", finished.status)
                                                                   : std::string(text::trim(finished.errors)));
        invocation.say("cli-upgrade-plugin-updated", {{"command", shown}});
      } catch (const std::exception& error) {
        invocation.say("cli-upgrade-plugin-failed", {{"command", shown}, {"reason", error.what()}});
        break;
      }
    }
  }
}

int run(const UpgradeArgs& args, Invocation& invocation) {
  // A configured address goes before the built-in one.
  const std::string base(
      text::trim(invocation.config.release_base_url.value_or(std::string(project_releases))));
  if (base.empty())
    throw ConfigError("{}", invocation.localizer.text("cli-upgrade-nothing-published"));
  // Links are resolved for `is_packaged`, and so that the rename replaces the program itself and
  // not a link to it.
  const fs::path program = fs::canonical(program_path());
  check_place(program, invocation.env);
  // A named version spares the question for the latest one.
  const std::string tag =
      args.version ? release::tag_of(*args.version) : release::Releases(base).latest();
  if (!args.force && release::is_running_version(tag)) {
    invocation.say("cli-upgrade-already-up-to-date-current",
                   {{"value0", std::string(ORVANE_VERSION)}});
    // Plug-ins are installed through the agents and can lag behind even when the program is
    // current.
    update_plugins(invocation);
    return 0;
  }
  // It might not be able to read the database any more.
  if (!args.version && release::is_earlier_version(tag, ORVANE_VERSION)) {
    // Only naming the version leads past this point. The exit code is still 0, as nothing has
    // failed.
    invocation.say("cli-upgrade-offers-earlier", {{"tag", tag}, {"own", ORVANE_VERSION}});
    return 0;
  }
  if (release::asset().empty())
    throw ConfigError(
        "{}", invocation.localizer.text("cli-upgrade-no-github-release-asset-for-this-os-arch"));
  // The order is fixed: the hooks are written by the program this puts in place. If the refresh
  // throws, neither the plug-ins nor the closing line are reached.
  replace_program(tag, base, program, invocation);
  refresh_hooks(program, invocation);
  update_plugins(invocation);
  // Only this machine was upgraded, so a server elsewhere still runs what it ran before. The note
  // shows its address in redacted form.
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
  // The service is restarted only if it is ours and serves this data directory; one for other data
  // is left running.
  if (service.has_manager() && service.unit() == UserService::Unit::ours &&
      !service.serves_other_data(config.data_dir)) {
    constexpr bool is_up_to_date = false;
    // The text of the unit is handed back as it was read. `false` says that there is work to do
    // although the text is unchanged, because the program behind it is a new one.
    service.install(files::read(service.path()), is_up_to_date);  // as its user has chosen it
    return invocation.say("cli-upgrade-restarted-server");
  }
  // A server started in another way is not ended here. The user is told how to start it again.
  if (is_served(config.data_dir))
    invocation.say("cli-upgrade-restart-server", {{"command", start_command(invocation)}});
}

// Hooks that failed do not keep the server from its restart. They make the exit code 1, which
// `refresh_hooks` in the old program turns into its error.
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

// Hidden from users, but its name binds versions together: an installed program starts its
// successor with exactly this word. Renaming it would break the upgrade from programs already in
// use.
Command upgrade_refresh_hooks_command() {
  return Command::of<RefreshArgs>("upgrade-refresh-hooks", refresh).hidden();
}

}  // namespace orvane::cli
