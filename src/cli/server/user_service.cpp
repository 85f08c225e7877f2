/*
 * Writes the systemd unit of the server and installs, inspects and removes it by way of `systemctl
 * --user`. The first line of a unit carries a digest of the rest, by which later runs tell a unit
 * of ours from an edited one. The constructor settles where the unit belongs and which variables
 * `systemctl` needs, and the other methods build on both. Without a manager for this user, the
 * path falls back to what our own environment says.
 */
#include "cli/server/user_service.h"

#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <optional>
#include <unistd.h>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/embedded.h"
#include "base/error.h"
#include "base/files.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/settings/config.h"
#include "core/project_address.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr std::string_view unit_name = "orvane.service";
constexpr std::string_view mark = "# orvane-setup-unit sha256:";

// The digest covers what is below the mark, not the mark's own line, so `is_own_unit` can cut that
// line off and compute it again.
std::string marked(const std::string& text) {
  return fmt::format("{}{}\n{}", mark, digest::sha256_hex(text), text);
}

// Where systemd refuses a character or reads it in its own way. "%" stands for something
// everywhere, "$" in arguments alone.
std::string unit_word(const fs::path& path, bool is_program) {
  const std::string& text = path.native();
  // Relative paths, invalid UTF-8 and characters such as line breaks are refused. A program's path
  // may hold no quotes or backslashes either, as they are not escaped for it below.
  const bool is_plain =
      path.is_absolute() && text::is_valid_utf8(text) && terminal_safe_line(text) == text;
  if (!is_plain || (is_program && text.find_first_of("\"'\\") != text.npos))
    throw ConfigError("systemd takes no such path in a unit: {}", display_path(path));
  std::string word = text::replace_all(text, "%", "%%");
  if (!is_program) {
    // Backslashes go first: a quote becomes \" afterwards, and doubling backslashes later would
    // break that escape apart.
    word = text::replace_all(std::move(word), "\\", "\\\\");
    word = text::replace_all(std::move(word), "\"", "\\\"");
    word = text::replace_all(std::move(word), "$", "$$");
  }
  return "\"" + word + "\"";
}

// The "=" must follow the name at once, so "HOME" does not find "HOMEPAGE=x".
std::optional<std::string> value_in(std::string_view environment, std::string_view name) {
  for (const std::string_view line : text::split(environment, '\n'))
    if (line.starts_with(name) && line.substr(name.size()).starts_with('='))
      return std::string(line.substr(name.size() + 1));
  return std::nullopt;
}

}  // namespace

std::string service_unit(const fs::path& program, const fs::path& data_dir,
                         const fs::path& config_file) {
  const std::string command =
      fmt::format("{} --data-dir {} --config {} serve --transport http", unit_word(program, true),
                  unit_word(data_dir, false), unit_word(config_file, false));
  // The command goes in after the other placeholder, so that braces in a path are not taken for
  // one. The mark comes last, since its digest must cover the finished text.
  std::string text(embedded::text("cli/server/user_service_unit.txt"));
  text = text::replace_all(std::move(text), "{home_page}", project_repository);
  return marked(text::replace_all(std::move(text), "{command}", command));
}

std::filesystem::path service_variables_path(const ProcessEnv& env) {
  return env.home().value_or("") / ".config/orvane/env";
}

// Compares the unit with its own digest, not with what we would write today: one made for other
// paths is still ours.
bool is_own_unit(std::string_view unit) {
  const std::size_t end = unit.find('\n');
  return unit.starts_with(mark) && end != unit.npos &&
         unit == marked(std::string(unit.substr(end + 1)));
}

// Looks at the end of the control group's name. A process whose file can't be read counts as not
// in a service.
bool is_in_service(const std::string& process) {
  // "0::/user.slice/user-1000.slice/session-3.scope" for what somebody has typed
  return files::read_trimmed("/proc/" + process + "/cgroup").value_or("").ends_with(".service");
}

UserService::UserService(const ProcessEnv& env, std::chrono::milliseconds patience) {
  const fs::path home = env.home().value_or("/");
  const auto own_folder = env.path("XDG_CONFIG_HOME");
  // A relative XDG_CONFIG_HOME is ignored. The folder is provisional: the manager's answer below
  // replaces it.
  fs::path folder = own_folder && own_folder->is_absolute() ? *own_folder : home / ".config";

  // A shell by `su` does not know where the user's own systemd listens, though it may run.
  const fs::path runtime = fmt::format("/run/user/{}", ::getuid());
  std::error_code unknown;
  if (!env.text("XDG_RUNTIME_DIR") && fs::exists(runtime, unknown))
    environment_.push_back("XDG_RUNTIME_DIR=" + runtime.native());
  try {
    const Finished asked = run_program({"systemctl", "--user", "show-environment"},
                                       {.changes = environment_, .time = patience});
    // It looks for units in its own home: with another one in our environment we would install
    // one there, and start whatever is in the real one.
    const auto manager_home = value_in(asked.output, "HOME");
    // A manager that answers but has another home counts as none, so nothing is installed or
    // started through it.
    has_manager_ = asked.status == 0 && manager_home &&
                   files::absolutize(*manager_home) == files::absolutize(home);
    // The manager's own XDG_CONFIG_HOME decides, not ours, because that is where it looks for
    // units.
    if (has_manager_) folder = value_in(asked.output, "XDG_CONFIG_HOME").value_or(home / ".config");
  } catch (const std::exception&) {  // there is no systemd
  }
  path_ = folder / "systemd/user" / unit_name;
}

UserService::Unit UserService::unit() const {
  const auto text = files::read_if_exists(path_);
  if (!text) return Unit::missing;
  return is_own_unit(*text) ? Unit::ours : Unit::changed;
}

// Searches for the path as `service_unit` has escaped it; the closing quote keeps "/srv/a" from
// matching "/srv/ab". A missing or edited unit gives false.
bool UserService::serves_other_data(const fs::path& data_dir) const {
  return unit() == Unit::ours &&
         files::read(path_).find("--data-dir " + unit_word(data_dir, false) + " ") ==
             std::string::npos;
}

UserService::Outcome UserService::install(const std::string& unit, bool is_up_to_date) const {
  const auto present = files::read_if_exists(path_);
  // The same text needs no writing, but the unit may have been disabled or stopped since, so it is
  // enabled again, and restarted unless an up-to-date server runs.
  if (present == unit) {
    control({"enable", "--quiet", std::string(unit_name)});
    if (is_up_to_date && is_running()) return Outcome::running;
    control({"restart", std::string(unit_name)});
    return Outcome::started;
  }
  // Somebody's edits are kept in a backup. A unit of ours is simply replaced, as it can be made
  // again.
  if (present && !is_own_unit(*present)) back_up_file(path_);
  files::replace(path_, unit);
  // systemd keeps units in memory: without this first, the restart would use the old text.
  control({"daemon-reload"});
  control({"enable", "--quiet", std::string(unit_name)});
  control({"restart", std::string(unit_name)});
  return present ? Outcome::updated : Outcome::installed;
}

void UserService::remove() const {
  // Has to come before the deletion, while systemd can still read from the unit what to undo.
  if (has_manager_) control({"disable", "--quiet", "--now", std::string(unit_name)});
  in_context("deleting " + display_path(path_), [&] {
    fs::remove(path_);
    // The link that enabling made. Without a manager nothing else has removed it, and `fs::remove`
    // doesn't mind if it is gone.
    fs::remove(path_.parent_path() / "default.target.wants" / unit_name);
  });
  if (has_manager_) control({"daemon-reload"});
}

void UserService::control(const std::vector<std::string>& words) const {
  std::vector<std::string> command = {"systemctl", "--user"};
  command.insert(command.end(), words.begin(), words.end());
  const Finished finished = run_program(command, {.changes = environment_, .time = 60s});
  if (finished.status == 0) return;
  throw std::runtime_error(
      fmt::format("`{}` failed: {}", fmt::join(command, " "), text::trim(finished.errors)));
}

// Doesn't go through `control`, which throws on a status other than 0: here that is an answer, not
// a failure.
bool UserService::is_running() const {
  return run_program({"systemctl", "--user", "is-active", "--quiet", std::string(unit_name)},
                     {.changes = environment_, .time = 10s})
             .status == 0;
}

}  // namespace orvane::cli
