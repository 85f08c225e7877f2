/*
 * Gathers the project commands into one `project` group and carries out two of them itself:
 * setting the access mode of a project and listing its grants. Both refuse blank options, settle
 * the workspace, make one request to the server and print the answer. The other subcommands are
 * built elsewhere and only placed here.
 */
#include "cli/commands/project.h"

#include "admin/grants.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/commands/project_init.h"
#include "cli/commands/project_moves.h"
#include "cli/commands/purges.h"
#include "cli/commands/user_grants.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct ProjectAccessArgs {
  std::optional<std::string> workspace;
  std::string project;
  std::string mode;
};
struct ProjectGrantsArgs {
  std::optional<std::string> workspace;
  std::string project;
  bool json = false;
};

// The mode goes to the server as typed; apart from blank text, nothing about it is checked here.
// The answer brings the mode before and after, and its `changed` picks the message.
int access(const ProjectAccessArgs& args, Invocation& invocation) {
  // `required()` asks for the option to be there; this turns down one that is given with a blank
  // value.
  refuse_blank(args.project, "--project");
  refuse_blank(args.mode, "--mode");
  const std::string workspace = workspace_of_named(invocation, args.workspace);
  const admin::ProjectAccessRequest request{workspace, args.project, args.mode};
  const auto answer =
      ask_server(invocation, "cli-project-setting-access", [&](ServerClient& server) {
        return server.post_json<admin::ProjectAccessAnswer>("/admin/projects/access", request);
      });
  const std::string project = fmt::format("{}/{}", workspace, args.project);
  invocation.say(answer.changed ? "cli-project-access-changed" : "cli-project-access-unchanged",
                 {{"project", project},
                  {"mode", record::name(answer.mode)},
                  {"previous", record::name(answer.previous)}});
  // The answer is already in by now. What follows only tells who is left without access, and the
  // result is 0 either way.
  if (answer.without_access.empty()) return 0;
  write_stdout("\n");
  invocation.say("cli-project-without-access", {{"project", project}});
  // The names come from the server, so each goes through `terminal_safe_line` before it is
  // printed.
  for (const std::string& name : answer.without_access)
    write_stdout(fmt::format("  {}\n", terminal_safe_line(name)));
  // The names are quoted for a shell, where `my shop` has to stay one argument.
  invocation.say("cli-project-grant-hint", {{"workspace", text::shell_quoted(workspace)},
                                            {"project", text::shell_quoted(args.project)}});
  return 0;
}

int list_grants(const ProjectGrantsArgs& args, Invocation& invocation) {
  refuse_blank(args.project, "--project");
  const std::string workspace = workspace_of_named(invocation, args.workspace);
  const auto found =
      in_context(fmt::format("listing grants on {}/{}", workspace, args.project), [&] {
        ServerClient server = client_for_installation(invocation);
        return server.get_json<grants::Grants>(
            "/admin/projects/grants", {{"workspace", workspace}, {"project", args.project}});
      });
  print_grants(found, args.json, invocation);
  return 0;
}

}  // namespace

// `as` puts a command into the group under another name: `list_projects_command` calls itself
// `list-projects` and is `list` here. `access` and `grants` tie each option to a field by member
// pointer, so a field without an option would keep its default.
Command project_command() {
  return Command::group("project",
                        {
                            project_init_command(),
                            list_projects_command().as("list"),
                            rename_project_command().as("rename"),
                            move_project_command().as("move"),
                            merge_project_command().as("merge"),
                            purge_project_command().as("purge"),
                            Command::of<ProjectAccessArgs>(
                                "access", access,
                                {
                                    option<&ProjectAccessArgs::workspace>("workspace"),
                                    option<&ProjectAccessArgs::project>("project").required(),
                                    option<&ProjectAccessArgs::mode>("mode").required(),
                                }),
                            Command::of<ProjectGrantsArgs>(
                                "grants", list_grants,
                                {
                                    option<&ProjectGrantsArgs::workspace>("workspace"),
                                    option<&ProjectGrantsArgs::project>("project").required(),
                                    flag<&ProjectGrantsArgs::json>("json"),
                                }),
                        });
}

}  // namespace orvane::cli
