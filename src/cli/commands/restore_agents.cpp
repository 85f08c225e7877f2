/*
 * Unpacks an archive of agent assets into a temporary directory, works out which files would
 * change, and then lists or writes them. run() drives this: unpacking yields a manifest,
 * plan_restoring() combines it with the user's choice into a RestorePlan, and the plan goes to
 * preview() or, with --apply, to apply(). A file that the preview marks as an overwrite is one
 * that apply() skips unless --force is given. Skipped files and an empty plan still end with
 * status 0; failures leave as exceptions.
 */
#include "cli/commands/restore_agents.h"

#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/log.h"
#include "base/temporary_directory.h"
#include "base/terminal.h"
#include "cli/agents/asset_archive.h"
#include "cli/agents/restoring.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Restored;
using agents::RestorePlan;

constexpr log::Target log_restore{"orvane_cli::commands::restore_agents"};

struct RestoreAgentsArgs {
  fs::path from;
  std::vector<std::string> agents;
  agents::ScopeChoice scope = agents::ScopeChoice::both;
  bool apply = false;
  // Has an effect together with apply: it lets existing files be replaced. A preview doesn't take
  // it into account.
  bool force = false;
};

void preview(const RestorePlan& plan, bool is_redacted, const Invocation& invocation) {
  invocation.say("cli-restore-agents-preview");
  write_stdout("\n");
  for (const Restored& file : plan.files)
    invocation.say("cli-restore-agents-row",
                   {{"action", fmt::format("{:<12}", file.replaces ? "[OVERWRITE]" : "[CREATE]")},
                    {"agent", std::string(record::name(file.asset.agent))},
                    {"kind", std::string(agents::shown_name(file.asset.kind))},
                    {"bytes", static_cast<std::int64_t>(fs::file_size(file.source))},
                    {"path", display_path(file.path)}});
  const auto say_below = [&](std::string_view id, const fluent::Arguments& arguments = {}) {
    write_stdout("\n");
    invocation.say(id, arguments);
  };
  if (plan.unchanged > 0)
    say_below("cli-restore-agents-unchanged",
              {{"count", static_cast<std::int64_t>(plan.unchanged)}});
  if (is_redacted) say_below("cli-restore-agents-is-redacted");
  say_below("cli-restore-agents-review");
}

void apply(const RestorePlan& plan, bool may_replace, const Invocation& invocation) {
  std::int64_t created = 0, updated = 0, skipped = 0;
  agents::Restoring restoring;
  for (const Restored& file : plan.files) {
    const fluent::Arguments path = {{"path", display_path(file.path)}};
    // Without --force an existing file stays as it is. The loop goes on, so one conflict doesn't
    // keep the remaining files from being written.
    if (file.replaces && !may_replace) {
      invocation.say("cli-restore-agents-skipped", path);
      ++skipped;
      continue;
    }
    restoring.write(file);
    invocation.say(file.replaces ? "cli-restore-agents-updated" : "cli-restore-agents-created",
                   path);
    ++(file.replaces ? updated : created);
  }
  const auto unchanged = static_cast<std::int64_t>(plan.unchanged);
  log_restore.info("restored agent assets", {{"created", created},
                                             {"updated", updated},
                                             {"identical_count", unchanged},
                                             {"skipped_existing", skipped}});
  write_stdout("\n");
  invocation.say(
      "cli-restore-agents-done",
      {{"created", created}, {"updated", updated}, {"unchanged", unchanged}, {"skipped", skipped}});
}

int run(const RestoreAgentsArgs& args, Invocation& invocation) {
  if (!fs::is_regular_file(args.from))
    throw ConfigError("backup archive not found at {}", display_path(args.from));
  // Has to outlive the plan, because the source files in it are still needed when preview() or
  // apply() runs.
  const TemporaryDirectory unpacked;
  const agents::AssetManifest manifest = agents::unpack_asset_archive(args.from, unpacked.path());
  // An empty list means that no agent was named, so it becomes nullopt rather than a choice of no
  // agents at all.
  const agents::AssetChoice choice{args.agents.empty() ? std::nullopt : std::optional(args.agents),
                                   args.scope};
  const RestorePlan plan =
      agents::plan_restoring(manifest, unpacked.path(), choice, invocation.env);

  // A plan without files has two causes that the user must be able to tell apart: with unchanged
  // at 0 nothing matched the choice, and with unchanged at 5 five matching files are already as
  // they should be.
  if (plan.files.empty()) {
    if (plan.unchanged == 0)
      invocation.say("cli-restore-agents-no-match");
    else
      invocation.say("cli-restore-agents-all-unchanged",
                     {{"count", static_cast<std::int64_t>(plan.unchanged)}});
    return 0;
  }
  if (!args.apply) {
    preview(plan, manifest.is_redacted, invocation);
    return 0;
  }
  apply(plan, args.force, invocation);
  // Follows the writing even if files were skipped. The preview has its own line about a redacted
  // archive.
  if (manifest.is_redacted) invocation.note("cli-restore-agents-wants-secrets");
  return 0;
}

}  // namespace

Command restore_agents_command() {
  using Args = RestoreAgentsArgs;
  return Command::of<Args>(
      "restore-agents", run,
      {option<&Args::from>("from").shortly('i').required(),
       option<&Args::agents>("agents").split_at_commas(), option<&Args::scope>("scope"),
       flag<&Args::apply>("apply"), flag<&Args::force>("force")});
}

}  // namespace orvane::cli
