/*
 * Makes a plan of skill files from the chosen scope, agent and folder, then either installs it or
 * prints it. Both ways build the plan from the same options, so `--print` shows the files of the
 * plan that an installation with those options would check and apply.
 */
#include "cli/commands/install_skills.h"

#include "cli/agents/skills.h"
#include "cli/line/invocation.h"

namespace orvane::cli {
namespace {

using agents::SkillFile;

struct InstallSkillsArgs {
  agents::SkillScope scope{};
  agents::SkillAgent agent{};
  std::optional<std::filesystem::path> target_dir;
  bool print = false;
  bool force = false;
};

void print(const SkillFile& file, std::string_view heading, const Invocation& invocation) {
  invocation.say(heading, {{"path", display_path(file.path)}});
  write_stdout("\n" + std::string(file.content) + "\n");
}

int run(const InstallSkillsArgs& args, Invocation& invocation) {
  const agents::SkillPlan plan = agents::plan_skills({.scope = args.scope,
                                                      .agent = args.agent,
                                                      .folder = args.target_dir,
                                                      .replaces_others = args.force},
                                                     invocation.env);
  if (!args.print) {
    // check() has to come before apply(): whatever it throws ends the run before apply() has
    // begun.
    plan.check();
    plan.apply();
    return 0;
  }
  // Printing calls neither check() nor apply(); it only reads the plan. Each folder is announced
  // before its files, and the rule comes last.
  for (const agents::SkillFolder& folder : plan.folders) {
    invocation.say("cli-install-skills-folder", {{"path", display_path(folder.path)}});
    write_stdout("\n");
    for (const SkillFile& file : folder.files) print(file, "cli-install-skills-file", invocation);
  }
  // A plan may have no rule, so it is tested before it is dereferenced.
  if (plan.rule) print(*plan.rule, "cli-install-skills-rule", invocation);
  return 0;
}

}  // namespace

Command install_skills_command() {
  using Args = InstallSkillsArgs;
  return Command::of<Args>("install-skills", run,
                           {option<&Args::scope>("scope"), option<&Args::agent>("agent"),
                            option<&Args::target_dir>("target_dir"), flag<&Args::print>("print"),
                            flag<&Args::force>("force")});
}

}  // namespace orvane::cli
