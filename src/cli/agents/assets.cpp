/*
 * Knows where agents keep settings, skills, plug-ins and instructions, and ties each place to a
 * name in archives. The rows come from the agents' table and from a fixed list; they are built
 * once and then used in both directions. find_assets() goes from the rows to the files on this
 * machine, while place_of_asset() goes from a target in an archive back to a path here. In both
 * the first fitting row wins, so the order of the rows is part of their meaning.
 */
#include "cli/agents/assets.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>
#include <stdexcept>

#include "base/files.h"
#include "base/text.h"
#include "cli/agents/table.h"
#include "core/agents/agent.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using enum AgentKind;
using enum AssetKind;
using Root = Place::Root;

// member is the name in the archive, target the place as archives record it. An empty target means
// that target_of() works it out; files below a folder append their path to both.
struct Row {
  AgentKind agent;
  AssetKind kind;
  Place place;  // a file, or a folder with all that is in it
  std::string member;
  std::string_view target{};  // where archives name another place than this system has
};

constexpr Place in_checkout(std::string_view file) {
  return {.file = file, .root = Root::here};
}

// A place that several agents read belongs to the first of them.
const std::vector<Row>& own_rows() {
  // Rows may share a place: .agents/skills of a checkout stands under codex and antigravity_cli.
  // With both chosen it is archived once, as project/agents/skills; with antigravity_cli alone, as
  // project/antigravity/skills. So a new row for a shared place belongs after the one that shall
  // keep it.
  static const std::vector<Row> rows = {
      {claude_code, skill, {"skills", claude_code_home.folder, claude_code_home.variable}, "claude/skills"},
      {claude_code, plugin, {"plugins", claude_code_home.folder, claude_code_home.variable}, "claude/plugins"},
      {claude_code, skill, in_checkout(".claude/skills"), "project/claude/skills"},
      {claude_code, instruction, in_checkout("CLAUDE.md"), "project/CLAUDE.md"},
      {codex, settings, {"mcp.json", codex_home.folder, codex_home.variable}, "codex/mcp.json"},
      {codex, skill, {"skills", ".agents"}, "codex/skills/agents"},
      {codex, skill, {"skills", codex_home.folder, codex_home.variable}, "codex/skills/codex"},
      {codex, plugin, {"plugins", codex_home.folder, codex_home.variable}, "codex/plugins"},
      {codex, skill, in_checkout(".agents/skills"), "project/agents/skills"},
      {codex, instruction, in_checkout("AGENTS.md"), "project/AGENTS.md"},
      {antigravity_cli,
       settings,
       {"mcp_config.json", ".gemini/antigravity-cli"},
       "antigravity/antigravity_mcp.json"},
      {antigravity_cli, skill, {"skills", ".gemini/config"}, "antigravity/app-ide-skills"},
      {antigravity_cli, skill, {"skills", ".gemini/antigravity-cli"}, "antigravity/cli-skills"},
      {antigravity_cli, plugin, {"plugins", ".gemini/antigravity-cli"}, "antigravity/plugins"},
      {antigravity_cli, skill, in_checkout(".agents/skills"), "project/antigravity/skills"},
      {gemini_cli, skill, {".gemini/skills", "", "GEMINI_CLI_HOME"}, "gemini/skills"},
      {gemini_cli, plugin, {".gemini/plugins", "", "GEMINI_CLI_HOME"}, "gemini/plugins"},
      {gemini_cli, instruction, in_checkout("GEMINI.md"), "project/GEMINI.md"},
      {gemini_cli, skill, in_checkout(".gemini/skills"), "project/gemini/skills"},
      {qwen_code, skill, {"skills", ".qwen"}, "qwen/skills"},
      {qwen_code, skill, {"skills", ".agents"}, "qwen/skills/agents"},
      {qwen_code, instruction, in_checkout("QWEN.md"), "project/QWEN.md"},
      {qwen_code, instruction, in_checkout("AGENTS.md"), "project/qwen/AGENTS.md"},
      {qoder, skill, {"skills", ".agents"}, "qoder/skills/agents"},
      {qoder, instruction, in_checkout("AGENTS.md"), "project/qoder/AGENTS.md"},
      {cursor, settings, in_checkout(".cursor/mcp.json"), "project/cursor/mcp.json"},
      {cursor, instruction, in_checkout(".cursorrules"), "project/cursor/.cursorrules"},
      {cursor, instruction, in_checkout(".cursor/rules"), "project/cursor/rules"},
      {open_code, settings, {"opencode.jsonc", ".config/opencode"}, "opencode/opencode.jsonc"},
      {open_code, plugin, {"plugins", ".config/opencode"}, "opencode/plugins"},
      {open_code, skill, {"skills", ".config/opencode"}, "opencode/skills"},
      {open_code, settings, in_checkout("opencode.json"), "project/opencode/opencode.json"},
      {open_code, settings, in_checkout("opencode.jsonc"), "project/opencode/opencode.jsonc"},
      {devin, skill, {"skills", ".config/devin"}, "devin/skills"},
      {devin, skill, in_checkout(".devin/skills"), "project/devin/skills"},
      {grok, skill, {"skills", ".grok", "GROK_HOME"}, "grok/skills"},
      {grok, settings, in_checkout(".grok/config.toml"), "project/grok/config.toml"},
      {grok, skill, in_checkout(".grok/skills"), "project/grok/skills"},
      {kiro_cli, settings, {"agents", ".kiro", "KIRO_HOME"}, "kiro/agents"},
      {openclaw, plugin, {"extensions", ".openclaw"}, "openclaw/extensions"},
      {kimi_code, skill, {"skills", ".kimi-code", "KIMI_CODE_HOME"}, "kimi-code/skills"},
      {kimi_code, settings, {"mcp.json", ".kimi"}, "kimi/mcp.json"},
      {kimi_code, skill, {"skills", ".kimi"}, "kimi/skills"},
      {hermes, skill, {"skills", ".hermes", "HERMES_HOME"}, "hermes/skills"},
      {hermes, skill, in_checkout(".hermes/skills"), "project/hermes/skills"},
      {workbuddy, skill, {"skills", ".workbuddy"}, "workbuddy/skills"},
      {workbuddy, skill, in_checkout(".workbuddy/skills"), "project/workbuddy/skills"},
      {copilot_cli, skill, {"skills", ".copilot", "COPILOT_HOME"}, "copilot-cli/skills"},
      {copilot_cli, skill, in_checkout(".github/skills"), "project/copilot-cli/skills"},
  };
  return rows;
}

// The folder of an agent's settings in archives.
std::string_view settings_folder(const Agent& agent) {
  // The result becomes part of member names, and path_of_asset() looks places up by these, so its
  // callers depend on the words here. Agents not listed lend their own name.
  switch (agent.kind) {
    case claude_code:
      return "claude/mcp";
    case antigravity_cli:
      return "antigravity";
    case gemini_cli:
      return "gemini";
    case qwen_code:
      return "qwen";
    case open_code:
      return "opencode";
    case kiro_cli:
      return "kiro";
    case command_code:
      return "commandcode";
    default:
      return agent.name == "vscode-copilot" ? "vscode" : agent.name;
  }
}

bool is_global(const Place& place) {
  // Scope, target and the project/ prefix of member names all hang on this one test; any other
  // root counts as part of a checkout.
  return place.root == Root::home || place.root == Root::omp;
}

// As it lies where no variable moves it.
std::string target_of(const Place& place) {
  if (!is_global(place)) return std::string(place.file);
  // A home of "/" and no other variable give the default place, and relative_path() drops the
  // leading slash: "skills" in ".grok" becomes .grok/skills, whatever GROK_HOME says here.
  return path_of(place, ProcessEnv{{"HOME", "/"}}).relative_path();
}

fs::path extension_of(const Place& place) {
  // A leading dot starts no extension: .cursorrules has none, and neither has the folder "agents"
  // of kiro_cli.
  return fs::path(place.file.empty() ? place.folder : place.file).extension();
}

// Other files of the agents' table are scripts and plug-ins that orvane makes anew.
bool are_settings(const Place& place) {
  const fs::path extension = extension_of(place);
  return extension == ".json" || extension == ".toml" || extension == ".yaml";
}

const std::vector<Row>& rows() {
  static const std::vector<Row> rows = [] {
    std::vector<Row> all;
    for (const Agent& agent : agents::all()) {
      const auto add = [&](const Place& place) {
        if (!are_settings(place)) return;
        std::string name = fs::path(target_of(place)).filename();
        // Without its leading dots, so that the member is not a hidden file: .claude.json would be
        // named claude.json.
        name.erase(0, name.find_first_not_of('.'));
        all.push_back({agent.kind, settings, place,
                       fmt::format("{}{}/{}", is_global(place) ? "" : "project/",
                                   settings_folder(agent), name),
                       agent.kind == claude_desktop ? ".claude/claude_desktop_config.json" : ""});
      };
      // Hooks and MCP may share one file. That gives two rows with the same place, of which
      // find_assets() takes the first.
      if (agent.hooks) add(agent.hooks->file);
      if (agent.mcp) add(agent.mcp->file);
    }
    // Last, so that a place of the agents' table goes before the same place in the fixed list.
    all.insert(all.end(), own_rows().begin(), own_rows().end());
    return all;
  }();
  return rows;
}

bool may_be_folder(const Row& row) {
  // Settings with an extension are single files; without one, as "agents" of kiro_cli, they may be
  // a folder. For other kinds the disk decides.
  return row.kind != settings || extension_of(row.place).empty();
}

AssetScope scope_of(const Row& row) {
  return is_global(row.place) ? AssetScope::global : AssetScope::project;
}

// --- Looking for them ----------------------------------------------------------------------------

bool is_left_out(const std::string& name, bool is_directory) {
  constexpr std::string_view made_anew[] = {"venv",        "cache",        "target",
                                            "__pycache__", "node_modules", "site-packages"};
  // Files with a leading dot stay in, .DS_Store aside; folders with one do not, save these two.
  // Only names below a row's place come here, so .agents/skills itself is not lost.
  if (is_directory)
    return (name.starts_with('.') && name != ".claude-plugin" && name != ".codex-plugin") ||
           std::ranges::count(made_anew, name) > 0;
  return name == ".DS_Store" || name.ends_with(".pyc") || name.ends_with(".pyo");
}

// Adds the file itself, or the files below it when it is a folder and takes_folder holds. Links
// are noted but not followed, so a walk does not go through them in circles.
void add_assets(FoundAssets& found, const Asset& asset, bool takes_folder) {
  // A missing place has none of the types asked for below and adds nothing; the error code keeps
  // it from throwing.
  std::error_code unreadable;
  const fs::file_status status = fs::symlink_status(asset.source, unreadable);
  if (fs::is_symlink(status)) found.links.push_back(asset.source);
  if (fs::is_regular_file(status)) found.assets.push_back(asset);
  if (!fs::is_directory(status) || !takes_folder) return;
  for (const fs::directory_entry& entry : fs::directory_iterator(asset.source)) {
    const std::string name = entry.path().filename();
    if (is_left_out(name, fs::is_directory(entry.symlink_status()))) continue;
    // The names in the archive get valid UTF-8, while source keeps the real bytes, which are
    // needed to open the file.
    const std::string below = "/" + text::to_valid_utf8(name);
    Asset part = asset;
    part.source = entry.path();
    part.target += below;
    part.member += below;
    add_assets(found, part, true);
  }
}

}  // namespace

// --- Names ---------------------------------------------------------------------------------------

const record::Names& names_of(AssetKind) {
  static const record::Names names("AssetKind", {{settings, "mcp-config"},
                                                 {skill, "skill"},
                                                 {plugin, "plugin"},
                                                 {instruction, "instruction"}});
  return names;
}

std::string_view shown_name(AssetKind kind) {
  switch (kind) {
    case settings:
      return "MCP config";
    case skill:
      return "Skill";
    case plugin:
      return "Plugin";
    case instruction:
      return "Instruction";
  }
  return "";
}

const record::Names& names_of(AssetScope) {
  using enum AssetScope;
  static const record::Names names("AssetScope", {{global, "global"}, {project, "project"}});
  return names;
}

const record::Names& names_of(ScopeChoice) {
  using enum ScopeChoice;
  static const record::Names names("ScopeChoice",
                                   {{global, "global", {}, "Global user assets only"},
                                    {project, "project", {}, "Project assets only"},
                                    {both, "both", {}, "Both global and project assets"}});
  return names;
}

// --- Choosing ------------------------------------------------------------------------------------

bool AssetChoice::takes(AgentKind agent) const {
  // No list means every agent, an empty list none.
  if (!agents) return true;
  return std::ranges::any_of(*agents, [&](const std::string& typed) {
    // "VS_Code " becomes vs-code and so means other.
    const std::string name = text::replace_all(text::ascii_lower(text::trim(typed)), "_", "-");
    // "copilot" is the one in VS Code.
    for (const std::string_view other_name :
         {"other", "vscode", "vs-code", "copilot", "vscode-copilot"})
      if (name == other_name) return agent == other;
    // other answers to the five names above and to nothing else, whatever parse_agent_kind() makes
    // of a name.
    return agent != other && parse_agent_kind(name) == agent;
  });
}

bool AssetChoice::takes(AssetScope wanted) const {
  // Compares two yes-or-no answers: for a choice of project, both are false for a project asset,
  // so the sides agree.
  return scope == ScopeChoice::both ||
         (scope == ScopeChoice::global) == (wanted == AssetScope::global);
}

FoundAssets find_assets(const AssetChoice& choice, const ProcessEnv& env) {
  FoundAssets found;
  std::set<fs::path> seen;
  for (const Row& row : rows()) {
    const AssetScope scope = scope_of(row);
    // What a checkout says to programs without a row of their own counts for whoever works there.
    const bool is_for_all = row.agent == other && scope == AssetScope::project;
    if (!choice.takes(scope) || !(is_for_all || choice.takes(row.agent))) continue;
    const fs::path source = path_of(row.place, env);
    // Comes after the choice, so a place is not used up by a row whose agent was not chosen. Paths
    // are compared as text, without following links.
    if (!seen.insert(source.lexically_normal()).second) continue;
    const std::string target = row.target.empty() ? target_of(row.place) : std::string(row.target);
    add_assets(found, {row.agent, row.kind, scope, source, target, row.member}, may_be_folder(row));
  }
  // A folder's entries come in no fixed order; sorting gives the same list each time.
  std::ranges::sort(found.assets, {}, &Asset::member);
  return found;
}

fs::path path_of_asset(std::string_view member, const ProcessEnv& env) {
  // Takes the name of a row itself, such as claude/skills, not of a file below it.
  const auto row = std::ranges::find(rows(), member, &Row::member);
  if (row == rows().end()) throw std::logic_error("no asset is called " + std::string(member));
  return path_of(row->place, env);
}

std::optional<AssetPlace> place_of_asset(AssetScope scope, std::string_view target,
                                         const ProcessEnv& env) {
  // Done first, as the target is later joined to a path: ".." could lead out of the row's place,
  // and a leading slash shows as an empty part.
  if (std::ranges::any_of(text::split(target, '/'), [](std::string_view part) {
        return part.empty() || part == "." || part == "..";
      }))
    return std::nullopt;
  for (const Row& row : rows()) {
    if (scope_of(row) != scope) continue;
    const std::string whole = row.target.empty() ? target_of(row.place) : std::string(row.target);
    // The slash must follow at once: .claude/skills-old/a starts with .claude/skills but is not
    // below it. The length test keeps the index in range.
    const bool is_below = may_be_folder(row) && target.size() > whole.size() &&
                          target.starts_with(whole) && target[whole.size()] == '/';
    if (target != whole && !is_below) continue;
    fs::path path = path_of(row.place, env);
    // The same root and variable without folder and file leave the bare root from which the place
    // is reckoned.
    Place root = row.place;
    root.file = root.folder = "";
    const fs::path base = files::normalize(path_of(root, env));
    // Skips the slash too, since /= with an absolute path would replace what stands before it. For
    // .claude/skills/a/SKILL.md the rest is a/SKILL.md.
    if (is_below) path /= target.substr(whole.size() + 1);
    return AssetPlace{base, std::move(path)};
  }
  return std::nullopt;
}

}  // namespace orvane::cli::agents
