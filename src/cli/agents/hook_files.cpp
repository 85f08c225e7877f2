#include "cli/agents/hook_files.h"

#include <algorithm>

#include "base/jsonc.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/grok_rule.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/status_line.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// Hooks of the user that would run no more, once there are some of ours for the same event.
void refuse_to_hide_hooks(const Agent& agent, const fs::path& file, const std::string& old) {
  const fs::path other = file.parent_path() / agent.hooks->hides;
  const json::Value settings = jsonc::Document(read_settings_file(other)).value();
  const json::Value* theirs = json::find(settings, "hooks");
  if (!theirs) return;
  const jsonc::Document present(old);
  for (const std::string_view event : text::split(agent.hooks->events, ' ')) {
    const json::Value* hooks = json::find(*theirs, event);
    if (!hooks || present.find({std::string(event)})) continue;
    throw ConfigError(
        "{0} keeps {3} hooks for {2} under its `hooks` key, and {3} reads those only while {1} has "
        "none for it, so writing ours would switch them off. Either move them into {1} (the file "
        "holds the event map itself, with no `hooks` wrapper) and re-run this command, or add the "
        "entries `orvane install-hooks --agent {4}` prints (without --apply) under the `hooks` key "
        "of {0} yourself.",
        display_path(other), display_path(file), event, agent.product, agent.name);
  }
}

HookFile document(const Agent& agent, const fs::path& path, const HookWiring& wiring,
                  const ProcessEnv& env) {
  return {.path = path, .edit = [&agent, path, wiring, &env](const std::string& old) {
            if (!agent.hooks->hides.empty()) refuse_to_hide_hooks(agent, path, old);
            return with_hooks(old, agent, path,
                              hook_entries(agent, chosen_earlier(agent, wiring, old), env));
          }};
}

HookFile script(const Agent& agent, const fs::path& path, const HookWiring& wiring,
                const ProcessEnv& env) {
  return {.path = path,
          .edit =
              [&agent, path, wiring, &env](const std::string& old) {
                const std::string name = display_path(path);
                if (fs::is_symlink(fs::symlink_status(path)))
                  throw ConfigError("refusing to replace symlinked {} hook {}", agent.product,
                                    name);
                if (!old.empty() && !is_own_file(old))
                  throw ConfigError(
                      "refusing to replace user-owned {} hook {}; move it aside or combine it "
                      "manually",
                      agent.product, name);
                return hook_script(agent, path.filename().native(),
                                   chosen_earlier(agent, wiring, old), env);
              },
          // The agent runs whatever lies in the folder.
          .backups = wiring.data_dir / "backups" / "hooks",
          .is_script = true};
}

}  // namespace

std::vector<fs::path> hook_paths(const Agent& agent, const fs::path& place) {
  std::vector<fs::path> paths;
  if (agent.hooks->form == HookForm::scripts) {
    for (const std::string_view event : text::split(agent.hooks->events, ' '))
      paths.push_back(place / event);
  } else if (agent.hooks->form == HookForm::handlers_in_folder && !fs::is_regular_file(place)) {
    std::error_code missing;
    for (const fs::directory_entry& entry : fs::directory_iterator(place, missing))
      if (entry.path().extension() == ".json" && entry.is_regular_file())
        paths.push_back(entry.path());
    std::ranges::sort(paths);
  } else {
    paths.push_back(place);
  }
  return paths;
}

std::vector<HookFile> hook_files(const Agent& agent, const fs::path& place,
                                 const HookWiring& wiring, const ProcessEnv& env) {
  std::vector<HookFile> files;
  for (const fs::path& path : hook_paths(agent, place))
    files.push_back(agent.hooks->form == HookForm::scripts ? script(agent, path, wiring, env)
                                                           : document(agent, path, wiring, env));
  if (files.empty())
    throw ConfigError(
        "no {} agent configs found in {}. The v2 engine only fires hooks defined in an agent "
        "config and the built-in default agent has no file on disk, so create an agent first "
        "(`kiro-cli agent create`, then `kiro-cli agent set-default <name>`) and re-run. For Kiro "
        "v3, select the explicit `--agent kiro-cli-v3` standalone-hook target instead.",
        agent.product, display_path(place));

  // Files of another kind that two agents need besides, where their hooks are in the usual place.
  if (agent.kind == AgentKind::antigravity_cli && place == path_of(agent.hooks->file, env)) {
    files.push_back(
        {.path = path_of(status_line_file, env), .edit = [wiring, &env](const std::string& old) {
           return with_status_line(old, wiring, env);
         }});
  }
  if (agent.kind == AgentKind::grok) {
    if (const auto home = grok_home_of_hooks(place))
      files.push_back({.path = grok_rule_path(*home), .edit = with_grok_rule, .is_needed = false});
  }
  return files;
}

std::string hook_script(const Agent& agent, std::string_view event, const HookWiring& wiring,
                        const ProcessEnv& env) {
  return fmt::format("#!/bin/sh\n# Generated by orvane install-hooks --agent {}.\n{}\n", agent.name,
                     hook_command(agent, event, wiring, env));
}

}  // namespace orvane::cli::agents
