/*
 * Plans which skill files go into which folders, and then checks or writes that plan.
 * `plan_skills` turns an agent and a scope into folders, and gives each file an edit that makes
 * the new text from the old one or refuses. `SkillPlan::check` tries these edits without writing,
 * `SkillPlan::apply` carries them out. Callers run `check` first, so that a refusal at the last
 * file doesn't leave the earlier ones written.
 */
#include "cli/agents/skills.h"

#include <string>

#include "base/terminal.h"
#include "cli/agents/assets.h"
#include "cli/agents/grok_rule.h"
#include "cli/settings/config.h"
#include "core/routing.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// By the names that they have in backups.
std::vector<std::string_view> folders_of(SkillAgent agent, SkillScope scope) {
  // Anything but `global` counts as the project scope.
  const bool is_global = scope == SkillScope::global;
  switch (agent) {
    case SkillAgent::claude_code:
      return {is_global ? "claude/skills" : "project/claude/skills"};
    case SkillAgent::agents:
      return {is_global ? "codex/skills/agents" : "project/agents/skills"};
    case SkillAgent::devin:
      return {is_global ? "devin/skills" : "project/devin/skills"};
    case SkillAgent::grok:
      return {is_global ? "grok/skills" : "project/grok/skills"};
    case SkillAgent::copilot_cli:
      return {is_global ? "copilot-cli/skills" : "project/copilot-cli/skills"};
    case SkillAgent::hermes:
      return {is_global ? "hermes/skills" : "project/hermes/skills"};
    case SkillAgent::antigravity:
      // The one agent with two global folders of its own; each gets a full set of the skills. In a
      // project it uses the same folder as `agents`.
      if (is_global) return {"antigravity/app-ide-skills", "antigravity/cli-skills"};
      return {"project/agents/skills"};
    case SkillAgent::workbuddy:
      return {is_global ? "workbuddy/skills" : "project/workbuddy/skills"};
    case SkillAgent::both:
      break;
  }
  // Reached for `both`. Taking `front()` is enough because each of these two agents has exactly
  // one folder in either scope.
  return {folders_of(SkillAgent::claude_code, scope).front(),
          folders_of(SkillAgent::agents, scope).front()};
}

// The edit keeps a reference to `skill`, and `content` may be a view into it, so the skill has to
// outlive the plan. `path` is captured by value for the message.
SkillFile file_of(const routing::Skill& skill, const fs::path& folder, bool replaces_others) {
  const fs::path path = folder / skill.path();
  return {path, skill.content, [&skill, path, replaces_others](const std::string& old) {
            // An empty old text counts as ours, so there is nothing to refuse. Otherwise the
            // marker must stand somewhere in the file: a skill without it is replaced just when
            // `replaces_others` is set.
            const bool is_ours = old.empty() || old.find(routing::skill_marker) != old.npos;
            if (!is_ours && !replaces_others)
              throw ConfigError(
                  "refusing to overwrite unmanaged skill `{}` at {}. Move or rename the existing "
                  "skill, or rerun with --force to back it up and replace it.",
                  skill.name, display_path(path));
            return std::string(skill.content);
          }};
}

void write(const SkillFile& file) {
  write_stdout(change_settings_file(file.path, file.edit).line(file.path) + "\n");
}

}  // namespace

const record::Names& names_of(SkillScope) {
  using enum SkillScope;
  // Static, because callers get a reference that must stay valid after the return.
  static const record::Names names(
      "SkillScope",
      {{project, "project", {}, "Install into this project's agent skill directories"},
       {global, "global", {}, "Install into the user's global agent skill directories"}});
  return names;
}

const record::Names& names_of(SkillAgent) {
  using enum SkillAgent;
  static const record::Names names(
      "SkillAgent",
      {{claude_code, "claude-code", {}, "Claude Code's `.claude/skills` directory"},
       {agents, "agents", {}, "Cross-agent `.agents/skills` directory"},
       {devin,
        "devin",
        {},
        "Devin's `.devin/skills` (project) or `~/.config/devin/skills` (global) directory"},
       {grok, "grok", {}, "Grok Build CLI's `.grok/skills` directory"},
       {copilot_cli,
        "copilot-cli",
        {},
        "GitHub Copilot CLI's `.github/skills` (project) or `$COPILOT_HOME/skills` (global, "
        "default `~/.copilot/skills`) directory"},
       {hermes, "hermes", {}, "Hermes Agent's `.hermes/skills` directory"},
       {antigravity,
        "antigravity",
        {"antigravity-cli", "agy"},
        "Google Antigravity: the workspace `.agents/skills` (project), or both global directories, "
        "`~/.gemini/config/skills` (App and IDE) and `~/.gemini/antigravity-cli/skills` (CLI)"},
       {workbuddy,
        "workbuddy",
        {"work-buddy"},
        "Tencent WorkBuddy's `.workbuddy/skills` directory"},
       {both, "both", {}, "Install into both Claude Code and `.agents` skill directories"}});
  return names;
}

SkillPlan plan_skills(const SkillChoice& choice, const ProcessEnv& env) {
  // A folder given by the user replaces the whole list, so agent and scope no longer matter for
  // where the skills go.
  std::vector<fs::path> folders;
  if (choice.folder)
    folders.push_back(*choice.folder);
  else
    for (const std::string_view name : folders_of(choice.agent, choice.scope))
      folders.push_back(path_of_asset(name, env));

  SkillPlan plan;
  for (const fs::path& folder : folders) {
    // The reference is used within this round only: the next `emplace_back` may move the elements
    // and leave it dangling.
    SkillFolder& planned = plan.folders.emplace_back(folder);
    for (const routing::Skill& skill : routing::skills())
      planned.files.push_back(file_of(skill, folder, choice.replaces_others));
  }
  // The rule goes with Grok's own global folder alone. It is placed from the parent of the skills
  // folder: for ".grok/skills" that is ".grok".
  if (!choice.folder && choice.agent == SkillAgent::grok && choice.scope == SkillScope::global)
    plan.rule = SkillFile{grok_rule_path(folders.front().parent_path()), grok_rule(),
                          [replaces_others = choice.replaces_others](const std::string& old) {
                            // With `replaces_others` the old text is withheld, so the rule is
                            // built as if the file were empty; otherwise it is worked into what is
                            // there.
                            return with_grok_rule(replaces_others ? "" : old);
                          }};
  return plan;
}

// The edited texts are thrown away; what counts is that an edit which refuses throws from here.
void SkillPlan::check() const {
  for (const SkillFolder& folder : folders)
    for (const SkillFile& file : folder.files) edited_settings(file.path, file.edit);
  if (rule) edited_settings(rule->path, rule->edit);
}

void SkillPlan::apply() const {
  for (const SkillFolder& folder : folders)
    for (const SkillFile& file : folder.files) write(file);
  // Comes last, so an exception from a skill file leaves the rule unwritten.
  if (rule) write(*rule);
}

}  // namespace orvane::cli::agents
