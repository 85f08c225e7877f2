#include "cli/commands/user_grants.h"

#include "admin/grants.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct TargetArgs {
  std::string user;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool all_projects = false;
};
struct GrantArgs : TargetArgs {
  std::string level;
};
struct GrantsArgs {
  std::optional<std::string> user;
  bool json = false;
};

std::string route(const std::string& user, std::string_view operation) {
  return fmt::format("/admin/users/{}/{}", percent_encode(user), operation);
}

struct Target {
  std::string workspace;
  std::string shown;  // as people call it
};
Target target_of(const TargetArgs& args, const Invocation& invocation) {
  refuse_blank(args.user, "--user");
  refuse_blank(args.project, "--project");
  const std::string workspace = workspace_of_named(invocation, args.workspace);
  return {workspace, args.project ? fmt::format("{}/{}", workspace, *args.project)
                                  : invocation.localizer.text("cli-grant-every-project", {{"workspace", workspace}})};
}

int grant(const GrantArgs& args, Invocation& invocation) {
  refuse_blank(args.level, "--level");
  const auto [workspace, target] = target_of(args, invocation);
  const auto answer = in_context(fmt::format("granting {} on {}", args.user, target), [&] {
    const admin::GrantRequest request{workspace, args.project, args.all_projects, args.level};
    return client_for_installation(invocation).post_json<admin::GrantAnswer>(route(args.user, "grant"), request);
  });
  const std::string_view level = record::name(answer.level);
  if (!answer.changed)
    invocation.say("cli-grant-unchanged",
                   {{"user", args.user}, {"level", level}, {"target", target}});
  else if (!answer.previous)
    invocation.say("cli-grant-given", {{"user", args.user}, {"level", level}, {"target", target}});
  else
    invocation.say("cli-grant-changed", {{"user", args.user},
                                         {"previous", record::name(*answer.previous)},
                                         {"level", level},
                                         {"target", target}});
  return 0;
}

// Grants for a workspace and for its projects reach the same places: who has lost one of them may
// still hold the other.
void say_still_held(const TargetArgs& args, const std::string& workspace,
                    const Invocation& invocation) {
  ServerClient server(configured_server(invocation), invocation.localizer);  // people know by now which one is asked
  const auto left = server.get_json<grants::Grants>(route(args.user, "grants"));
  const auto say = [&](std::string_view target, Access level, std::string_view option) {
    invocation.say("cli-grant-still-held",
                   {{"user", args.user},
                    {"level", record::name(level)},
                    {"target", target},
                    {"command", fmt::format("orvane user revoke --user {} --workspace {} {}", text::shell_quoted(args.user),
                                            text::shell_quoted(workspace), option)}});
  };
  for (const grants::WorkspaceGrant& grant : left.workspaces)
    if (args.project && grant.workspace == workspace)
      say(invocation.localizer.text("cli-grant-every-project", {{"workspace", workspace}}), grant.level, "--all-projects");
  for (const grants::ProjectGrant& grant : left.projects)
    if (!args.project && grant.workspace == workspace)
      say(fmt::format("{}/{}", workspace, grant.project), grant.level, "--project " + text::shell_quoted(grant.project));
}

int revoke(const TargetArgs& args, Invocation& invocation) {
  const auto [workspace, target] = target_of(args, invocation);
  const auto answer = in_context(fmt::format("revoking {} on {}", args.user, target), [&] {
    const admin::GrantRequest request{workspace, args.project, args.all_projects};
    return client_for_installation(invocation).post_json<admin::RevokeAnswer>(route(args.user, "revoke"), request);
  });
  invocation.say(answer.revoked ? "cli-grant-revoked" : "cli-grant-nothing-held",
                 {{"user", args.user}, {"target", target}});
  say_still_held(args, workspace, invocation);
  return 0;
}

int list(const GrantsArgs& args, Invocation& invocation) {
  refuse_blank(args.user, "--user");
  const auto found = ask_server(invocation, "cli-grant-listing", [&](ServerClient& server) {
    return server.get_json<grants::Grants>(args.user ? route(*args.user, "grants")
                                                     : "/admin/projects/grants");
  });
  print_grants(found, args.json, invocation);
  return 0;
}

std::vector<Argument> target_arguments() {
  return {option<&TargetArgs::user>("user").required(), option<&TargetArgs::workspace>("workspace"),
          option<&TargetArgs::project>("project").or_else("all_projects"),
          flag<&TargetArgs::all_projects>("all_projects")};
}

}  // namespace

void print_grants(const grants::Grants& found, bool as_json, const Invocation& invocation) {
  if (as_json) {
    // Programs that know only of projects find a list of them where there is nothing else.
    invocation.print_json(found.workspaces.empty() ? record::to_json(found.projects)
                                                   : record::to_json(found));
    return;
  }
  std::vector<std::vector<std::string>> rows;
  for (const grants::WorkspaceGrant& grant : found.workspaces)
    rows.push_back(
        {grant.workspace + "/*", grant.username, std::string(record::name(grant.level))});
  for (const grants::ProjectGrant& grant : found.projects)
    rows.push_back({fmt::format("{}/{}", grant.workspace, grant.project), grant.username,
                    std::string(record::name(grant.level))});
  if (rows.empty()) {
    invocation.say("cli-grant-none");
    invocation.say("cli-grant-none-hint");
    return;
  }
  write_stdout(in_columns(invocation.localizer, {"project", "username", "level"}, std::move(rows)));
}

Command user_grant_command() {
  auto arguments = target_arguments();
  arguments.push_back(option<&GrantArgs::level>("level").required());
  return Command::of<GrantArgs>("grant", grant, std::move(arguments));
}

Command user_revoke_command() {
  return Command::of<TargetArgs>("revoke", revoke, target_arguments());
}

Command user_grants_command() {
  return Command::of<GrantsArgs>(
      "grants", list, {option<&GrantsArgs::user>("user"), flag<&GrantsArgs::json>("json")});
}

}  // namespace orvane::cli
