#include "cli/commands/install_instructions.h"

#include <algorithm>
#include <vector>

#include "base/marked_block.h"
#include "base/settings_file.h"
#include "cli/agents/hidden_rules.h"
#include "cli/agents/skills.h"
#include "cli/checkout/checkout.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"
#include "core/routing.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using agents::SkillAgent;

struct InstallInstructionsArgs {
  std::optional<fs::path> target;
  bool print = false;
  bool no_skills = false;
  bool compact = false;
  std::optional<agents::SkillScope> skills_scope;
  std::optional<SkillAgent> skills_agent;
  std::optional<fs::path> skills_target_dir;
  bool skills_force = false;
};

std::vector<fs::path> rules_files(const fs::path& directory, const Invocation& invocation) {
  std::vector<fs::path> found;
  for (const char* name : {"CLAUDE.md", "AGENTS.md"})
    if (fs::exists(directory / name)) found.push_back(directory / name);
  if (!found.empty()) return found;
  invocation.note("cli-install-instructions-no-file", {{"directory", display_path(directory)}});
  return {directory / "CLAUDE.md"};
}

// Those that the readers of these files load.
SkillAgent readers_of(const std::vector<fs::path>& files) {
  const auto has = [&](std::string_view name) {
    return std::ranges::any_of(files,
                               [&](const fs::path& file) { return file.filename() == name; });
  };
  if (!has("AGENTS.md")) return SkillAgent::claude_code;
  return has("CLAUDE.md") ? SkillAgent::both : SkillAgent::agents;
}

// A CLAUDE.md that brings in the AGENTS.md beside it would show Claude Code the block twice.
bool has_block_by_import(const fs::path& file, const ProcessEnv& env) {
  const fs::path other = file.parent_path() / "AGENTS.md";
  return file.filename() == "CLAUDE.md" && fs::exists(other) && agents::imports(file, other, env) &&
         !find_marked_block(read_settings_file(file), routing::block_markers);
}

void print_block(const std::vector<fs::path>& files, std::string_view content,
                 const Invocation& invocation) {
  for (const fs::path& file : files) {
    invocation.say("cli-install-instructions-would-write", {{"path", display_path(file)}});
    write_stdout("\n" + marked_block(content, routing::block_markers) + "\n");
  }
}

// All files or none, as far as that can be known.
void write_block(const std::vector<fs::path>& files, std::string_view content,
                 const fs::path& within) {
  const auto edit = [&](const std::string& old) {
    return with_marked_block(old, content, routing::block_markers);
  };
  for (const fs::path& file : files) edited_settings(file, edit);
  for (const fs::path& file : files)
    write_stdout(change_settings_file(file, edit, {.within = within}).line(file) + "\n");
}

int run(const InstallInstructionsArgs& args, Invocation& invocation) {
  const auto directory = working_directory(invocation.env);
  if (!directory) throw ConfigError("getting CWD for install-instructions target");
  std::vector<fs::path> files =
      args.target ? std::vector{*args.target} : rules_files(*directory, invocation);
  const agents::SkillChoice skills = {
      .scope = args.skills_scope.value_or(agents::SkillScope::project),
      .agent = args.skills_agent.value_or(readers_of(files)),
      .folder = args.skills_target_dir,
      .replaces_others = args.skills_force};
  const auto hidden = agents::hidden_rules(files, *directory, invocation.env);
  if (hidden && !find_marked_block(read_settings_file(hidden->by), routing::block_markers))
    invocation.note("cli-install-instructions-hidden",
                    {{"path", display_path(hidden->by)}, {"line", hidden->import_line}});

  fs::path within;
  if (!args.target) {
    std::erase_if(files,
                  [&](const fs::path& file) { return has_block_by_import(file, invocation.env); });
    // A checkout may have come from anybody, with a CLAUDE.md that leads to a file of the user's.
    const auto repository = find_repository(*directory);
    within = repository ? repository->root : *directory;
  }
  const std::string_view content = routing::block_content(args.compact);
  if (args.print) {
    print_block(files, content, invocation);
    return 0;
  }
  std::optional<agents::SkillPlan> plan;
  if (!args.no_skills) {
    plan = agents::plan_skills(skills, invocation.env);
    plan->check();
  }
  write_block(files, content, within);
  if (plan) plan->apply();
  return 0;
}

}  // namespace

Command install_instructions_command() {
  using Args = InstallInstructionsArgs;
  return Command::of<Args>(
      "install-instructions", run,
      {option<&Args::target>("target"), flag<&Args::print>("print"),
       flag<&Args::no_skills>("no_skills"), flag<&Args::compact>("compact"),
       option<&Args::skills_scope>("skills_scope"), option<&Args::skills_agent>("skills_agent"),
       option<&Args::skills_target_dir>("skills_target_dir"),
       flag<&Args::skills_force>("skills_force")});
}

}  // namespace orvane::cli
