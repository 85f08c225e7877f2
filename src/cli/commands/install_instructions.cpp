#include "cli/commands/install_instructions.h"

#include <algorithm>
#include <vector>

#include "base/marked_block.h"
#include "base/settings_file.h"
#include "cli/agents/hidden_rules.h"
#include "cli/agents/skills.h"
#include "cli/checkout.h"
#include "cli/config.h"
#include "cli/invocation.h"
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

int run(const InstallInstructionsArgs& args, Invocation& invocation) {
  const auto directory = working_directory(invocation.env);
  if (!directory) throw ConfigError("getting CWD for install-instructions target");
  const std::vector<fs::path> files =
      args.target ? std::vector{*args.target} : rules_files(*directory, invocation);
  if (const auto hidden = agents::hidden_rules(files, *directory, invocation.env))
    invocation.note("cli-install-instructions-hidden",
                    {{"path", display_path(hidden->by)}, {"line", hidden->import_line}});

  const std::string_view content = routing::block_content(args.compact);
  if (args.print) {
    for (const fs::path& file : files) {
      invocation.say("cli-install-instructions-would-write", {{"path", display_path(file)}});
      write_stdout("\n" + marked_block(content, routing::block_markers) + "\n");
    }
    return 0;
  }

  std::optional<agents::SkillPlan> skills;
  if (!args.no_skills) {
    skills = agents::plan_skills({.scope = args.skills_scope.value_or(agents::SkillScope::project),
                                  .agent = args.skills_agent.value_or(readers_of(files)),
                                  .folder = args.skills_target_dir,
                                  .replaces_others = args.skills_force},
                                 invocation.env);
    skills->check();
  }
  // A checkout may have come from anybody, with a CLAUDE.md that leads to a file of the user's.
  const auto repository = find_repository(*directory);
  const fs::path checkout = repository ? repository->root : *directory;
  for (const fs::path& file : files) {
    const SettingsChange change =
        change_settings_file(file,
                             [&](const std::string& old) {
                               return with_marked_block(old, content, routing::block_markers);
                             },
                             {.within = args.target ? fs::path() : checkout});
    write_stdout(change.line(file) + "\n");
  }
  if (skills) skills->apply();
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
