/*
 * Lets somebody choose a project and an installed agent, then starts that agent in the project's
 * directory. With --json it prints the projects and agents and stops, needing neither a terminal
 * nor an agent. Otherwise control passes from the project list, through a name prompt for a new
 * project, to the agent list, and last to go_and_launch. Leaving any of these steps ends the
 * command with 0 before a directory is created or a program started.
 */
#include "cli/commands/show.h"

#include <fmt/format.h>

#include "base/dialog.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"
#include "cli/run/menu.h"
#include "cli/server/command_scope.h"
#include "cli/workstreams/earlier_work.h"
#include "cli/workstreams/picker.h"
#include "cli/workstreams/projects_here.h"
#include "cli/workstreams/questions.h"
#include "cli/workstreams/workstream.h"
#include "core/project_names.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct ShowArgs {
  std::optional<std::string> workspace;
  // Withholds the working directory from projects_here, which then gets only the server and the
  // workspace to go by.
  bool no_scan = false;
  bool json = false;
  bool yolo = false;
  bool fresh = false;
  // Whatever follows the known options, handed to the agent as it stands; not allowed with --json.
  std::vector<std::string> native_args;
};

// Builds the JSON answer. Unknown page counts and dates become null instead of being left out, so
// each project has the same members.
json::Value document(const ServerTarget& server, const std::vector<LocalProject>& projects,
                     const std::vector<const Harness*>& agents) {
  json::Array entries, names;
  for (const LocalProject& each : projects)
    entries.push_back({{"workspace", each.project.workspace},
                       {"project", each.project.project},
                       {"path", display_path(each.path)},
                       {"source", each.is_known ? "registry" : "scan"},
                       {"tracked", each.project.id.has_value()},
                       {"page_count", each.page_count ? json::Value(*each.page_count) : json::Value()},
                       {"last_updated", each.last_updated ? json::Value(*each.last_updated) : json::Value()}});
  for (const Harness* agent : agents) names.emplace_back(agent->name);
  return {{"server", display_server_url(server)}, {"projects", std::move(entries)}, {"harnesses", std::move(names)}};
}

// Describes a project in the list in one of three ways: as local only when it has no id, by its
// path alone when the page count is unknown, or as "activity | 3 pages | path".
std::string detail_of(const LocalProject& project, const Localizer& localizer) {
  const std::string path = display_path(project.path);
  if (!project.project.id) return localizer.text("cli-picker-local-only", {{"directory", path}});
  if (!project.page_count) return path;
  const std::string activity =
      project.last_updated ? localizer.relative_time(*project.last_updated) : localizer.text("cli-picker-no-pages");
  return fmt::format("{} | {} {} | {}", activity, *project.page_count,
                     localizer.text("web-count-page", {{"count", *project.page_count}}), path);
}

// --- The name of a new project -------------------------------------------------------------------

std::optional<std::string> type_name(const fs::path& parent, const Invocation& invocation) {
  // Asks again after each refused name. An empty answer, or none at all, gives up and yields
  // nothing.
  while (auto name = ask("cli-show-project-name", invocation)) {
    if (name->empty()) break;
    const std::string_view refusal = refusal_of_name(parent, *name);
    if (refusal.empty()) return name;
    invocation.note(refusal, {{"name", *name}});
  }
  return std::nullopt;
}

// Of a directory that is to be made in `parent`; nothing when there shall be none.
std::optional<std::string> ask_for_name(const fs::path& parent, const Invocation& invocation) {
  // The drawn dialog needs a capable terminal; elsewhere the plain line prompt applies the same
  // refusal_of_name.
  if (!Dialog::is_possible(invocation.env)) return type_name(parent, invocation);
  const Localizer& localizer = invocation.localizer;
  Dialog dialog(invocation.env);
  std::string name, refusal;
  for (;;) {
    // Seven columns are kept for the prompt, the cursor mark and some space: 80 columns leave 73
    // for the name. The lower bound of 8 keeps the unsigned subtraction from wrapping and leaves
    // at least 1.
    const std::size_t room = std::max<std::size_t>(dialog.size().columns, 8) - 7;
    dialog.draw({{{"  " + localizer.text("cli-picker-project-name"), Style::chosen}},
                 {{"  > "}, {shortened_to_columns(name, room), Style::bold}, {"|", Style::chosen}},
                 refusal.empty() ? Line{{"  " + localizer.text("cli-picker-create-hint"), Style::quiet}}
                                 : Line{{"  " + refusal, Style::warning}}});
    const Key key = dialog.read();
    if (key.kind == Key::escape || key == Key{Key::control, "c"}) return std::nullopt;
    // An old refusal goes away once the name is edited, since it spoke of the earlier text.
    if (edit(name, key)) refusal.clear();
    if (key.kind != Key::enter) continue;
    // The empty name gets its own message here, whereas type_name takes it as giving up.
    const std::string_view message = name.empty() ? "cli-picker-name-required" : refusal_of_name(parent, name);
    if (message.empty()) return name;
    refusal = localizer.text(message, {{"name", name}});
  }
}

// -------------------------------------------------------------------------------------------------

// Somebody has looked at the list for a while.
void check_again(const LocalProject& listed, ServerClient& server, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  std::error_code unreadable;
  // The overload with an error code makes an unreadable path count as gone instead of throwing a
  // filesystem error without the localized text.
  if (!fs::is_directory(listed.path, unreadable))
    throw std::runtime_error(localizer.text("cli-checkout-gone", {{"directory", listed.path.native()}}));
  // A project without an id has nothing to compare with what the server says now.
  if (!listed.project.id) return;
  const CheckoutProject now = project_of(listed.path, server, invocation);
  // The directory may have come to belong to another project since it was listed; going on would
  // start the agent in a scope that the user did not choose.
  if (now.id != listed.project.id)
    throw std::runtime_error(
        localizer.text("cli-show-scope-changed", {{"listed", label_of(listed.project)}, {"now", label_of(now)}}));
}

// Goes through the checks, the two choices and the launch in that order. Contradictory options and
// a missing terminal are reported before the server is asked for anything.
int run(const ShowArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (args.json && (args.yolo || args.fresh || !args.native_args.empty()))
    throw std::runtime_error(localizer.text("cli-show-json-only-lists"));
  refuse_blank(args.workspace, "--workspace");
  if (!args.json && !can_pick()) throw std::runtime_error(localizer.text("cli-show-needs-terminal"));

  ServerClient server = impatient_client(invocation);
  const std::vector<const Harness*> agents = installed_harnesses(invocation.env);
  if (!args.json && agents.empty())
    throw std::runtime_error(localizer.text("cli-show-no-agent", {{"names", harness_names()}}));
  const auto here = working_directory(invocation.env);
  if (!here) throw std::runtime_error(localizer.text("cli-run-no-directory"));
  const auto projects = projects_here(server, args.workspace, args.no_scan ? std::nullopt : here, invocation);
  if (args.json) {
    invocation.print_json(document(server.target(), projects, agents));
    return 0;
  }

  // The first row is the new project, so every listed project stands one place later than in the
  // vector.
  PickerList choices{.title = localizer.text("cli-picker-project"),
                     .rows = {{localizer.text("cli-picker-new-project"), localizer.text("cli-picker-new-project-detail")}}};
  for (const LocalProject& each : projects) choices.rows.push_back({label_of(each.project), detail_of(each, localizer)});
  const auto chosen = pick(choices, invocation);
  if (!chosen) return 0;
  // Row 0 gives no pointer and row 2 gives projects[1]. The pointer stays valid because the vector
  // is const and lives until run returns.
  const LocalProject* const known = *chosen > 0 ? &projects[*chosen - 1] : nullptr;
  const auto name = known ? label_of(known->project) : ask_for_name(*here, invocation);
  if (!name) return 0;

  PickerList programs{.title = localizer.text("cli-picker-agent-title", {{"project", *name}})};
  for (const Harness* agent : agents) programs.rows.push_back({std::string(agent->name)});
  const auto agent = pick(std::move(programs), invocation);
  if (!agent) return 0;

  Launch launch{.harness = agents[*agent], .arguments = args.native_args, .fresh = args.fresh};
  launch.trusts = args.yolo;
  // Only now, with both choices made, is the directory checked or created; someone who leaves the
  // agent list does not leave a new project behind.
  if (known) {
    check_again(*known, server, invocation);
    launch.directory = known->path;
  } else {
    // Without --workspace the new project goes into the default one. The name has already passed
    // refusal_of_name against the same parent directory.
    launch.directory = create_project(*here, *name, args.workspace.value_or(std::string(project_names::default_workspace)),
                                      launch.harness->agent == AgentKind::claude_code, invocation);
  }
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
                            flag<&A::yolo>("yolo").alias("--true-yolo"),
                            flag<&A::fresh>("fresh"),
                            positional<&A::native_args>("native_args").rest(),
                        })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
