#include "cli/commands/backup_agents.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <optional>
#include <string>
#include <vector>

#include "base/byte_size.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/uuid.h"
#include "cli/agents/asset_archive.h"
#include "cli/agents/assets.h"
#include "cli/line/invocation.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Asset;

constexpr log::Target log_backup{"orvane_cli::commands::backup_agents"};

// For scripts that start this command: there was nothing, and so there is no archive.
constexpr int nothing_found = 42;

struct BackupAgentsArgs {
  fs::path to;
  std::vector<std::string> agents;
  agents::ScopeChoice scope = agents::ScopeChoice::both;
  bool include_secrets = false;
  bool dry_run = false;
};

// "ClaudeCode"
std::string shown_name(AgentKind agent) {
  const auto& all = names_of(AgentKind{}).all();
  const auto found = std::ranges::find(all, static_cast<int>(agent), &record::Name::value);
  // Some write in one word what is two: "codebuddy" is "code-buddy" too.
  std::string_view name = found->name;
  for (const std::string_view alias : found->aliases)
    if (alias.size() > name.size()) name = alias;
  std::string shown;
  for (const std::string_view word : text::split(name, '-'))
    shown += text::ascii_upper(word.substr(0, 1)) + std::string(word.substr(1));
  return shown;
}

std::string list_of(const std::vector<Asset>& assets) {
  std::string list;
  for (const Asset& asset : assets)
    list += fmt::format("  [{}] {:<12} {:<8} -> {}\n", shown_name(asset.agent),
                        agents::shown_name(asset.kind), record::name(asset.scope),
                        display_path(asset.source));
  return list;
}

// The place holds the old archive or the whole new one.
void write_archive(const BackupAgentsArgs& args, const std::vector<Asset>& assets) {
  const fs::path folder = args.to.has_parent_path() ? args.to.parent_path() : ".";
  const std::string name = display_path(args.to);
  in_context("creating parent dir for " + name, [&] { fs::create_directories(folder); });
  const fs::path unfinished = folder / (".orvane-agent-backup." + Uuid::generate().text());
  agents::write_asset_archive(unfinished, assets, args.include_secrets);
  try {
    fs::rename(unfinished, args.to);
  } catch (...) {
    fs::remove(unfinished);
    std::throw_with_nested(Context("replacing output archive at " + name));
  }
  files::Directory(folder).flush();
}

int run(const BackupAgentsArgs& args, Invocation& invocation) {
  const agents::AssetChoice choice{args.agents.empty() ? std::nullopt : std::optional(args.agents),
                                   args.scope};
  agents::FoundAssets found = agents::find_assets(choice, invocation.env);
  std::vector<Asset>& assets = found.assets;
  const auto old_archive = files::file_at(args.to);
  std::erase_if(assets, [&](const Asset& asset) {
    return old_archive && files::file_at(asset.source) == old_archive;
  });
  for (const fs::path& link : found.links)
    invocation.note("cli-backup-agents-left-out-link", {{"path", display_path(link)}});

  if (assets.empty()) {
    invocation.say("cli-backup-agents-nothing");
    const bool is_told = invocation.env.var("ORVANE_WRAPPER_EMPTY_BACKUP_STATUS") == "1";
    return is_told && !args.dry_run ? nothing_found : 0;
  }
  const auto count = static_cast<std::int64_t>(assets.size());
  if (args.dry_run) {
    invocation.say("cli-backup-agents-found", {{"count", count}});
    write_stdout(list_of(assets));
    return 0;
  }
  write_archive(args, assets);
  const auto size = fs::file_size(args.to);
  log_backup.info("agent assets backup written",
                  {{"path", display_path(args.to)}, {"bytes", size}, {"count", count}});
  invocation.say("cli-backup-agents-written",
                 {{"count", count}, {"path", display_path(args.to)}, {"size", byte_size_text(size)}});
  if (args.include_secrets) invocation.note("cli-backup-agents-has-secrets");
  return 0;
}

}  // namespace

Command backup_agents_command() {
  using Args = BackupAgentsArgs;
  return Command::of<Args>(
      "backup-agents", run,
      {option<&Args::to>("to").shortly('o').required(),
       option<&Args::agents>("agents").split_at_commas(), option<&Args::scope>("scope"),
       flag<&Args::include_secrets>("include_secrets"), flag<&Args::dry_run>("dry_run")});
}

}  // namespace orvane::cli
