/*
 * Writes the user's profile entries from the server into a marked block of a checkout's rules
 * file, or takes that block out. `apply_profile` picks the file first; a removal ends there, while
 * a write must pass the checkout's marker and then the server's `consume` answer before the block
 * is built. Both ways change the file through `change`, so the backups and the limit on the path
 * apply to both. A dry run stops just before that and prints the block.
 */
#include <fmt/format.h>

#include "admin/profile.h"
#include "base/error.h"
#include "base/files.h"
#include "base/marked_block.h"
#include "base/settings_file.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/commands/console.h"
#include "cli/commands/profile.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Files already written hold these exact strings. With other markers, a block from an earlier run
// would no longer be found for update or removal.
constexpr BlockMarkers markers{"<!-- orvane:profile:start -->", "<!-- orvane:profile:end -->"};

struct RulesFile {
  fs::path path;
  // A checkout may have come from anybody, with a rules file that leads to a file of the user's.
  // Only who names a file in full means it wherever it is.
  fs::path within;
};

// True only if `@AGENTS.md` is all the text there is, blank lines aside. An empty file gives
// false, as it imports nothing.
bool only_imports_agents(const std::string& text) {
  bool has_import = false;
  for (const std::string_view line : text::split(text, '\n')) {
    if (text::is_blank(line)) continue;
    if (text::trim(line) != "@AGENTS.md") return false;
    has_import = true;
  }
  return has_import;
}

// A relative target counts from the root of the repository, not from the working directory:
// `docs/rules.md` means the one below the root. An absolute target replaces the root in the `/`
// join and gets no limit.
RulesFile rules_file(const std::optional<fs::path>& target, const fs::path& directory) {
  const auto repository = find_repository(directory);
  const fs::path root = repository ? repository->root : directory;
  if (target) return {root / *target, target->is_absolute() ? fs::path() : root};
  const fs::path agents = root / "AGENTS.md", claude = root / "CLAUDE.md";
  // `CLAUDE.md` is taken only when there is no `AGENTS.md` and it is not a mere import of it. With
  // a mere import, or with neither file, the block goes to a new `AGENTS.md`.
  const bool takes_claude =
      !fs::exists(agents) && fs::exists(claude) && !only_imports_agents(read_settings_file(claude));
  return {takes_claude ? claude : agents, root};
}

std::string content_of(const admin::ProfileLines& entries) {
  std::string content =
      "## Usual choices (orvane profile)\n\nWritten by `orvane profile apply` from the user's "
      "cross-project profile. Change the profile (`orvane profile show` / `forget`) and re-run the "
      "command instead of editing this block. Everything else in this file takes precedence.\n\n";
  // A line break could bring a marker to the beginning of a line.
  for (const std::string& line : entries.lines) content += text::collapse_white_space(line) + "\n";
  if (entries.omitted > 0)
    content += fmt::format("- …and {} more (`orvane profile list`)\n", entries.omitted);
  return content;
}

std::string_view word_for(SettingsChange::Outcome outcome) {
  using enum SettingsChange::Outcome;
  return outcome == created ? "created" : outcome == updated ? "updated" : "no-op";
}

SettingsChange change(const RulesFile& file, const SettingsEdit& edit,
                      const Invocation& invocation) {
  const fs::path backups = invocation.config.data_dir / "backups" / "profile-apply";
  return in_message(invocation, "cli-profile-apply-changing", [&] {
    return change_settings_file(file.path, edit, {.backups = backups, .within = file.within});
  });
}

int remove_block(const RulesFile& file, const Invocation& invocation) {
  const std::string path = display_path(file.path);
  if (!fs::exists(file.path)) {
    invocation.say("cli-profile-apply-no-file", {{"path", path}});
    return 0;
  }
  const std::string text = read_settings_file(file.path);
  if (!find_marked_block(text, markers)) {
    invocation.say("cli-profile-apply-no-block", {{"path", path}});
    return 0;
  }
  const SettingsChange changed = change(
      file, [](const std::string& old) { return without_marked_block(old, markers); }, invocation);
  // A file with one line break left has a size of 1 and stays. `is_empty` follows a link but
  // `remove` would delete the link itself, so a linked file is left in place, empty.
  if (fs::is_empty(file.path) && !fs::is_symlink(file.path)) {
    fs::remove(file.path);
    invocation.say("cli-profile-apply-removed-file", {{"path", path}});
  } else {
    invocation.say("cli-profile-apply-removed",
                   {{"path", path}, {"outcome", word_for(changed.outcome)}});
  }
  return 0;
}

// The marker of the checkout counts before the server has heard of it.
void refuse_by_marker(const fs::path& directory, const Invocation& invocation) {
  const auto marker = marker_of_checkout(directory, invocation.env);
  const auto said = marker && marker->text ? marker::value(*marker->text, "consume") : std::nullopt;
  // Only a value read as false refuses. No marker, a marker without text, no `consume` or a value
  // read as anything else lets the run go on to the server.
  if (said && text::read_switch(*said) == false)
    throw std::runtime_error(invocation.localizer.text(
        "cli-profile-apply-refused", {{"by", display_path(marker->directory / ".orvane.toml")}}));
}

}  // namespace

int apply_profile(const ProfileApplyArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(localizer.text("cli-profile-apply-no-directory"));
  const RulesFile file = rules_file(args.target, *directory);
  // Comes before the marker is looked at, so that a checkout which now refuses the profile can
  // still be rid of its block.
  if (args.remove) return remove_block(file, invocation);
  refuse_by_marker(*directory, invocation);

  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, {}, {});
  const fluent::Arguments where = {{"workspace", scope.workspace}, {"project", scope.project}};
  // The query names the project by `key`; `project` is for the messages.
  QueryPairs query = {{"workspace", scope.workspace}, {"project", scope.key}};
  if (args.user) query.emplace_back("user", *args.user);
  const auto entries = in_message(invocation, "cli-profile-apply-reading", [&] {
    return server.get_json<admin::ProfileLines>("/admin/profile/apply", query);
  });
  if (!entries.consume)
    throw std::runtime_error(
        localizer.text("cli-profile-apply-refused",
                       {{"by", terminal_safe_line(scope.workspace + "/" + scope.project)}}));
  // Ends before the file is touched: a block from an earlier run stays as it was.
  if (entries.lines.empty()) {
    invocation.say("cli-profile-apply-nothing", where);
    return 0;
  }
  const std::string content = content_of(entries);
  const std::string path = display_path(file.path);
  if (args.dry_run) {
    invocation.say("cli-profile-apply-would-write", {{"path", path}});
    write_stdout("\n" + terminal_safe_text(marked_block(content, markers)));
    return 0;
  }
  const SettingsChange changed = change(
      file, [&](const std::string& old) { return with_marked_block(old, content, markers); },
      invocation);
  invocation.say(entries.omitted > 0 ? "cli-profile-apply-done-in-part" : "cli-profile-apply-done",
                 {{"path", path},
                  {"outcome", word_for(changed.outcome)},
                  {"count", entries.lines.size()},
                  {"omitted", std::to_string(entries.omitted)}});
  return 0;
}

}  // namespace orvane::cli
