#include "cli/agents/hook_scripts.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>
#include <utility>
#include <vector>

#include "base/embedded.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/hook_reply.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

constexpr fs::perms for_all = fs::perms(0755);
constexpr fs::perms for_owner = fs::perms(0600);

struct Script {
  fs::path name;  // in the folder
  std::string text;
};

std::string text_for(const Agent& agent, HookEvent event, std::string_view word) {
  const std::string reply(text::trim(neutral_reply(agent.kind, event)));
  return fmt::format("#!/bin/sh\n. \"${{0%/*}}/../_lib.sh\" && report {} {} {}\n",
                     record::name(agent.kind), word, text::shell_quoted(reply));
}

std::vector<Script> scripts_for(const Agent& agent) {
  std::vector<Script> scripts;
  for (const std::string_view event : text::split(agent.hooks->events, ' ')) {
    const std::string_view word = event_word(event);
    fs::path name = hook_script_path(agent, event);
    if (std::ranges::find(scripts, name, &Script::name) != scripts.end()) continue;
    const HookEvent kind = record::find<HookEvent>(event).value_or(HookEvent::other);
    scripts.push_back({std::move(name), text_for(agent, kind, word)});
  }
  return scripts;
}

void write(const fs::path& path, std::string_view content, fs::perms mode) {
  files::create_directories(path.parent_path());
  files::replace(path, content, mode);
  fs::permissions(path, mode);
}

}  // namespace

std::size_t write_hook_scripts(const Agent& agent, const fs::path& folder, const fs::path& source) {
  std::vector<Script> scripts = scripts_for(agent);
  const std::size_t count = scripts.size();
  scripts.push_back({"_lib.sh", std::string(embedded::text("cli/agents/hook_scripts.sh"))});
  // All is read before anything is replaced.
  if (!source.empty())
    for (Script& script : scripts)
      script.text = in_context("reading " + display_path(source / script.name),
                               [&] { return files::read(source / script.name); });
  in_context("creating destination " + display_path(folder), [&] {
    for (const Script& script : scripts) write(folder / script.name, script.text, for_all);
  });
  return count;
}

fs::path find_hook_scripts(const Agent& agent, const fs::path& folder) {
  std::vector<Script> scripts = scripts_for(agent);
  scripts.push_back({"_lib.sh", ""});
  for (const Script& script : scripts)
    if (!fs::is_regular_file(folder / script.name))
      throw ConfigError(
          "{} does not exist. Refusing to install: hooks without scripts would silently capture "
          "nothing. Run `orvane setup-agent --agent {} --to {}` first",
          display_path(folder / script.name), agent.name, display_path(folder));
  return files::normalize(folder);
}

fs::path script_token_path(const fs::path& folder, std::string_view server_url) {
  std::string name(server_url);
  RE2::GlobalReplace(&name, "[^A-Za-z0-9.-]", "_");  // as hook_scripts.sh does
  return folder / ("auth-header." + name);
}

void write_script_token(const fs::path& folder, std::string_view server_url, std::string_view token) {
  write(script_token_path(folder, server_url), fmt::format("Authorization: Bearer {}\n", token),
        for_owner);
}

}  // namespace orvane::cli::agents
