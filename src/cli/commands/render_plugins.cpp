/*
 * Writes the plugin directories for Claude Code and Codex, and the catalogs that list them, below
 * a given directory. Most texts are embedded templates with placeholders filled in; the hook files
 * are built as JSON from the table of agents, and the skills come from the routing table. The
 * whole list is made in memory first and then written file by file. Both plugins share the script,
 * the license and the skills, and differ in their manifests and hooks.
 */
#include "cli/commands/render_plugins.h"

#include <filesystem>
#include <fmt/format.h>
#include <string>
#include <vector>

#include "base/embedded.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"
#include "cli/line/invocation.h"
#include "core/project_address.h"
#include "core/routing.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::Agent;

struct RenderPluginsArgs {
  fs::path out;
};

// One file to write. The path is relative to the output directory, and is_program decides whether
// it may be executed.
struct File {
  std::string path;
  std::string text;
  bool is_program = false;
};

std::string filled(std::string_view name) {
  std::string text(embedded::text(fmt::format("cli/commands/render_plugins/{}", name)));
  // The placeholders are replaced one after another in this order, so a value must not contain a
  // later placeholder. Text without any comes back as it was.
  for (const auto& [placeholder, value] :
       {std::pair<std::string_view, std::string_view>{"{{version}}", ORVANE_VERSION},
        {"{{maker}}", project_maker},
        {"{{maker_url}}", project_maker_url},
        {"{{repository}}", project_repository}})
    text = text::replace_all(std::move(text), placeholder, value);
  return text;
}

// No command names a version: Codex asks its user about each new one.
std::string hooks_of(AgentKind kind) {
  const bool is_codex = kind == AgentKind::codex;
  const std::string_view agent = record::name(kind);
  json::Object events;
  // The events are one string with spaces between them. The agent must have hooks, as they are
  // read here without a check.
  for (const std::string_view event : text::split(agents::agent_of(kind).hooks->events, ' ')) {
    const std::string_view word = agents::event_word(event);
    // In the format string doubled braces stand for single ones, so for Codex the command begins
    // with sh "${PLUGIN_ROOT}/scripts/orvane-hook". The variable is left for the shell to expand.
    json::Object handler = {
        {"type", "command"},
        {"command", fmt::format("sh \"${{{}}}/scripts/orvane-hook\" {} {}",
                                is_codex ? "PLUGIN_ROOT" : "CLAUDE_PLUGIN_ROOT", agent, word)}};
    // On Windows the program is called directly, without the shell script.
    if (is_codex)
      handler["commandWindows"] = fmt::format("orvane hook --event {} --agent codex", word);
    // Each event holds an array with one group, whose own hooks array has one handler. Only the
    // group for Claude Code gets a matcher.
    json::Object group;
    if (!is_codex) group["matcher"] = "";
    group["hooks"] = json::Array{std::move(handler)};
    events[event] = json::Array{std::move(group)};
  }
  json::Object document;
  if (!is_codex)
    document["description"] = "orvane lifecycle capture through the installed orvane binary";
  document["hooks"] = std::move(events);
  return json::write_pretty(document) + "\n";
}

std::vector<File> files_of_plugin(const std::string& directory) {
  std::vector<File> files = {{directory + "/scripts/orvane-hook", filled("orvane-hook.sh"), true},
                             {directory + "/LICENSE", filled("license.txt")},
                             {directory + "/skills/status/SKILL.md", filled("status.md")}};
  // A skill added to the routing table appears in both plugins without a change here.
  for (const routing::Skill& skill : routing::skills())
    files.push_back(
        {fmt::format("{}/skills/{}/SKILL.md", directory, skill.name), std::string(skill.content)});
  return files;
}

std::vector<File> plugin_files() {
  const std::string claude = "plugins/claude-code", codex = "plugins/codex";
  std::vector<File> files = {
      {".claude-plugin/marketplace.json", filled("claude_catalog.json")},
      {".agents/plugins/marketplace.json", filled("codex_catalog.json")},
      {"plugins/README.md", filled("README.md")},
      {claude + "/.claude-plugin/plugin.json", filled("claude_plugin.json")},
      {claude + "/hooks/hooks.json", hooks_of(AgentKind::claude_code)},
      {claude + "/.mcp.json", filled("claude_mcp.json")},
      {claude + "/README.md", filled("claude_code.md")},
      {codex + "/.codex-plugin/plugin.json", filled("codex_plugin.json")},
      {codex + "/mcp.json", filled("codex_mcp.json")},
      {codex + "/hooks/hooks.json", hooks_of(AgentKind::codex)},
      {codex + "/README.md", filled("codex.md")},
  };
  // These come on top of the 11 files above. With two skills, each plugin adds 3 + 2 files, which
  // makes 21 in all.
  for (const std::string& directory : {claude, codex})
    for (File& file : files_of_plugin(directory)) files.push_back(std::move(file));
  return files;
}

int run(const RenderPluginsArgs& args, Invocation&) {
  // Complete before the first write, so a template that cannot be read leaves the output directory
  // untouched.
  const std::vector<File> files = plugin_files();
  for (const File& file : files) {
    // Files of the same name are replaced. Others already in the directory stay, also those of a
    // skill that no longer exists.
    const fs::path path = args.out / file.path;
    in_context("creating " + display_path(path.parent_path()),
               [&] { fs::create_directories(path.parent_path()); });
    // For everybody who clones the repository.
    in_context("writing " + display_path(path),
               [&] { files::replace(path, file.text, fs::perms(file.is_program ? 0755 : 0644)); });
  }
  write_stdout(
      fmt::format("rendered {} plugin file(s) under {}\n", files.size(), display_path(args.out)));
  return 0;
}

}  // namespace

// Needs no preparation, since the files depend only on what is built into the program and on the
// output directory.
Command render_plugins_command() {
  return Command::of<RenderPluginsArgs>("render-plugins", run,
                                        {option<&RenderPluginsArgs::out>("out").required()})
      .hidden()
      .needs(Preparation::none);
}

}  // namespace orvane::cli
