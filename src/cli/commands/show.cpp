#include "cli/commands/show.h"

#include <fmt/format.h>

#include "base/terminal.h"
#include "cli/agents/presence.h"
#include "cli/run/menu.h"
#include "cli/run/projects_here.h"
#include "cli/run/questions.h"
#include "cli/run/workstream.h"
#include "core/project_names.h"

namespace orvane::cli {
namespace {

struct ShowArgs {
  std::optional<std::string> workspace;
  bool no_scan = false;
  bool json = false;
  bool yolo = false;
  bool fresh = false;
  std::vector<std::string> native_args;
};

std::vector<const Harness*> installed_agents(const ProcessEnv& env) {
  std::vector<const Harness*> found;
  for (const Harness& harness : harnesses())
    if (agents::find_program(harness.program, env)) found.push_back(&harness);
  return found;
}

json::Value document(const ServerTarget& server, const std::vector<LocalProject>& projects,
                     const std::vector<const Harness*>& agents) {
  json::Array entries, names;
  for (const LocalProject& project : projects)
    entries.push_back(
        {{"workspace", project.workspace},
         {"project", project.project},
         {"path", display_path(project.path)},
         {"source", project.is_known ? "registry" : "scan"},
         {"tracked", project.page_count.has_value()},
         {"page_count", project.page_count ? json::Value(*project.page_count) : json::Value()},
         {"last_updated",
          project.last_updated ? json::Value(*project.last_updated) : json::Value()}});
  for (const Harness* agent : agents) names.emplace_back(agent->name);
  return {{"server", display_server_url(server)},
          {"projects", std::move(entries)},
          {"harnesses", std::move(names)}};
}

void list(std::size_t number, std::string_view text) {
  std::fputs(fmt::format("{:>3}) {}\n", number, terminal_safe_line(text)).c_str(), stderr);
}

std::string line_of(const LocalProject& project, const Localizer& localizer) {
  const std::string age =
      project.last_updated ? localizer.relative_time(*project.last_updated) : "";
  return fmt::format("{}  {}  {}", project.label(), display_path(project.path), age);
}

// The number of the entry. Nothing when somebody wants none.
std::optional<std::size_t> choose(std::string_view question, std::size_t entries,
                                  const Invocation& invocation) {
  while (const auto answer = ask(question, invocation)) {
    if (answer->empty()) break;
    if (const auto choice = read_choice(*answer, entries)) return choice;
    invocation.note("cli-show-invalid");
  }
  return std::nullopt;
}

// Of a directory that is to be made in `parent`.
std::optional<std::string> ask_for_name(const std::filesystem::path& parent,
                                        const Invocation& invocation) {
  while (auto name = ask("cli-show-project-name", invocation)) {
    if (name->empty()) break;
    const std::string_view refusal = refusal_of_name(parent, *name);
    if (refusal.empty()) return name;
    invocation.note(refusal, {{"name", *name}});
  }
  return std::nullopt;
}

int run(const ShowArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (args.json && (args.yolo || args.fresh || !args.native_args.empty()))
    throw std::runtime_error(localizer.text("cli-show-json-only-lists"));
  if (!args.json && !can_ask()) throw std::runtime_error(localizer.text("cli-show-needs-terminal"));

  ServerClient server(agents_server(invocation), localizer);
  std::vector<LocalProject> projects = projects_here(server, !args.no_scan, invocation);
  std::erase_if(projects, [&](const LocalProject& each) {
    return args.workspace && each.workspace != *args.workspace;
  });
  const std::vector<const Harness*> agents = installed_agents(invocation.env);
  if (args.json) {
    invocation.print_json(document(server.target(), projects, agents));
    return 0;
  }
  if (agents.empty()) throw std::runtime_error(localizer.text("cli-show-no-agent"));

  for (std::size_t i = 0; i < projects.size(); ++i) list(i + 1, line_of(projects[i], localizer));
  list(projects.size() + 1, localizer.text("cli-show-new-project"));
  const auto chosen = choose("cli-show-which-project", projects.size() + 1, invocation);
  if (!chosen) return 0;
  const std::filesystem::path here = std::filesystem::current_path();
  const bool is_new = *chosen == projects.size();
  const auto name = is_new ? ask_for_name(here, invocation) : std::nullopt;
  if (is_new && !name) return 0;
  for (std::size_t i = 0; i < agents.size(); ++i) list(i + 1, agents[i]->name);
  const auto agent = choose("cli-show-which-agent", agents.size(), invocation);
  if (!agent) return 0;

  Launch launch{.harness = agents[*agent], .arguments = args.native_args, .fresh = args.fresh};
  launch.trusts = args.yolo;
  launch.directory =
      is_new
          ? create_project(here, *name,
                           args.workspace.value_or(std::string(project_names::default_workspace)),
                           launch.harness->agent == AgentKind::claude_code, invocation)
          : projects[*chosen].path;
  return go_and_launch(std::move(launch), invocation);
}

}  // namespace

Command show_command() {
  using A = ShowArgs;
  return Command::of<A>("show", run,
                        {
                            option<&A::workspace>("workspace"),
                            flag<&A::no_scan>("no_scan"),
                            flag<&A::json>("json"),
                            flag<&A::yolo>("yolo"),
                            flag<&A::fresh>("fresh"),
                            positional<&A::native_args>("native_args").rest(),
                        })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
