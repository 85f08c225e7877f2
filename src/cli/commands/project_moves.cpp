/*
 * Lists, renames, moves and merges projects and repairs a split one, by requests to the server.
 * Apart from listing, a command settles the workspace, posts its request, passes on a manifest
 * warning if there is one and then prints either JSON or messages. Renaming and repairing take one
 * request. Moving and merging take up to two: without `confirm` the first is a preview,
 * `may_go_on` decides whether to continue, and the second repeats the request with `confirm` set.
 * Preview and real run share one code path, so the report has to tell which of the two it was.
 */
#include "cli/commands/project_moves.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "admin/project_changes.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/commands/planned.h"
#include "cli/server/project_list.h"
#include "core/project_names.h"

namespace orvane::cli {
namespace {

// Called before the choice between JSON and messages, so the warning is given in either form.
void warn(const std::optional<std::string>& warning, const Invocation& invocation) {
  if (warning) invocation.note("cli-project-warning", {{"warning", *warning}});
}

// A template because the move and merge reports are different types that share two lists by name.
// An empty list prints nothing; `a` and `b` give `a, b`.
template <class Report>
void tell_of_readers(const Report& report, const Invocation& invocation) {
  if (!report.new_readers.empty())
    invocation.say("cli-project-new-readers", {{"people", fmt::format("{}", fmt::join(report.new_readers, ", "))}});
  if (!report.former_readers.empty())
    invocation.say("cli-project-former-readers", {{"people", fmt::format("{}", fmt::join(report.former_readers, ", "))}});
}

// --- list-projects ---------------------------------------------------------------------------------------------------

struct ListProjectsArgs {
  std::optional<std::string> workspace;
  bool json = false;
};

// Filtering and sorting come before the choice of output, so JSON and table hold the same projects
// in the same order.
int list_projects(const ListProjectsArgs& args, Invocation& invocation) {
  auto projects = ask_server(invocation, "cli-list-projects-context", readable_projects);
  // Both arms end as a view, so `only` points into `args`. A `value_or` here would make a string
  // that dies at the end of the line and leave the view dangling.
  const std::string_view only = text::trim(args.workspace ? *args.workspace : std::string_view());
  // A workspace that is blank after trimming filters nothing; otherwise the name has to match in
  // full, so `web` does not find `website`.
  std::erase_if(projects, [&](const auto& project) { return !only.empty() && project.workspace_name != only; });
  // Workspace first, then project: `a/z` comes before `b/a`. The tie holds references into the
  // elements, so no names are copied for a comparison.
  std::ranges::sort(projects, {}, [](const auto& project) {
    return std::tie(project.workspace_name, project.project_name);
  });
  // An empty result still gives JSON, because this comes before the message that there are none.
  if (args.json) {
    invocation.print_json(record::to_json(projects));
    return 0;
  }
  if (projects.empty()) {
    invocation.say("cli-list-projects-none");
    return 0;
  }
  // The cells have to keep the order of the headings below. A project without `last_updated` shows
  // `-`.
  std::vector<std::vector<std::string>> rows;
  for (const auto& project : projects)
    rows.push_back({project.workspace_name, project.project_name, project.project_id,
                    fmt::to_string(project.page_count), project.last_updated.value_or("-")});
  write_stdout(in_columns(invocation.localizer, {"workspace", "project", "project-id", "pages", "last-updated"},
                          std::move(rows)));
  return 0;
}

// --- rename-project --------------------------------------------------------------------------------------------------

struct RenameProjectArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> from;
  std::optional<std::string> project_id;
  std::string to;
  bool dry_run = false;
  bool json = false;
};

// Neither `from` nor `project_id` is required, so `named_project` also has to settle the project
// when both are absent. The request then carries the settled name and id, not the options as
// typed.
int rename_project(const RenameProjectArgs& args, Invocation& invocation) {
  refuse_blank(args.to, "--to");
  ServerClient server = client_for_checkout(invocation);
  const NamedProject project = named_project(invocation, server, args.workspace, args.from, args.project_id);
  const auto answer = in_message(invocation, "cli-rename-project-context", [&] {
    return server.post_json<admin::RenameProjectAnswer>(
        "/admin/rename-project",
        admin::RenameProjectRequest{project.workspace, project.name, project.id, args.to, args.dry_run});
  });
  warn(answer.manifest_warning, invocation);
  if (args.json) {
    invocation.print_json(record::to_json(answer));
    return 0;
  }
  invocation.say(args.dry_run ? "cli-rename-project-would" : "cli-rename-project-done",
                 {{"workspace", project.workspace}, {"from", answer.from}, {"to", args.to}, {"pages", answer.pages}});
  return 0;
}

// --- move-project ----------------------------------------------------------------------------------------------------

struct MoveProjectArgs {
  std::optional<std::string> from_workspace;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  std::string to_workspace;
  // `dry_run` outweighs this: with both set, the request goes out unconfirmed.
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
  bool force = false;
  admin::ConflictPolicy on_conflict = admin::ConflictPolicy::block;
  bool allow_lossy_merge = false;
};

// Two facts of the report pick one of four messages: `dry_run` true with `merged_into_existing`
// false gives `cli-move-project-would-move`. They are read from the answer, as the options do not
// tell whether the move became a merge.
void show(const admin::MoveProjectReport& report, const Invocation& invocation) {
  const fluent::Arguments arguments = {{"from", report.from},
                                       {"to", report.to},
                                       {"pages", report.pages_copied},
                                       {"sessions", report.sessions_moved}};
  const bool is_merge = report.merged_into_existing;
  invocation.say(report.dry_run ? (is_merge ? "cli-move-project-would-merge" : "cli-move-project-would-move")
                                : (is_merge ? "cli-move-project-merged" : "cli-move-project-moved"),
                 arguments);
  tell_of_readers(report, invocation);
  if (report.conflicts.empty()) return;
  invocation.say("cli-move-project-conflicts", {{"count", report.conflicts.size()}});
  for (const admin::PageMove& page : report.conflicts)
    write_stdout(fmt::format("  {} → {}\n", terminal_safe_line(page.path), terminal_safe_line(page.moved_to)));
}

// With `confirm` alone, the first call is the move itself. Otherwise it is a preview, and a second
// call follows only if `may_go_on` agrees.
int move_project(const MoveProjectArgs& args, Invocation& invocation) {
  refuse_blank(args.from_workspace, "--from-workspace");
  refuse_blank(args.to_workspace, "--to-workspace");
  ServerClient server = client_for_checkout(invocation);
  const NamedProject project = named_project(invocation, server, args.from_workspace, args.project, args.project_id);
  admin::MoveProjectRequest request{.from_workspace = project.workspace,
                                    .to_workspace = args.to_workspace,
                                    .project = project.name,
                                    .project_id = project.id,
                                    .force = args.force,
                                    .allow_lossy_merge = args.allow_lossy_merge,
                                    .on_conflict = args.on_conflict,
                                    .confirm = args.confirm && !args.dry_run};
  // `dry_run` is worked out anew at each call, so `confirm` is the one switch to set: false sends
  // `dry_run` as true, and once it is true the next call sends `dry_run` as false. The lambda has
  // to hold `request` by reference to see that change.
  const auto move = [&] {
    request.dry_run = !request.confirm;
    return in_message(invocation, "cli-move-project-context", [&] {
      return server.post_json<admin::MoveProjectReport>("/admin/move-project", request);
    });
  };
  auto report = move();
  const auto print = [&] {
    warn(report.manifest_warning, invocation);
    if (args.json)
      invocation.print_json(record::to_json(report));
    else
      show(report, invocation);
  };
  print();
  // Confirmed from the start means that the move has been sent; going on would send it twice.
  if (request.confirm) return 0;
  // Spells out the command that would do what was previewed, with the settled workspace and
  // project in place of what was typed or left out.
  std::string again = "orvane move-project" + option_text("--from-workspace", std::string_view(project.workspace)) +
                      project.option() + option_text("--to-workspace", std::string_view(args.to_workspace));
  // Options that were part of the preview have to be repeated, or the offered command would ask
  // for something else.
  if (args.force) again += " --force";
  if (args.allow_lossy_merge) again += " --allow-lossy-merge";
  if (args.on_conflict != admin::ConflictPolicy::block)
    again += option_text("--on-conflict", record::name(args.on_conflict));
  if (!may_go_on({args.confirm, args.dry_run, args.json}, again + " --confirm", "cli-move-project-refusal", invocation))
    return 0;
  // Has to come before `move()`, which would otherwise send a second preview.
  request.confirm = true;
  report = move();
  print();
  return 0;
}

// --- merge-project ---------------------------------------------------------------------------------------------------

struct MergeProjectArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> from;
  std::optional<std::string> from_project_id;
  std::optional<std::string> into;
  std::optional<std::string> into_project_id;
  bool confirm = false;
  bool dry_run = false;
  bool json = false;
  bool force = false;
};

int merge_project(const MergeProjectArgs& args, Invocation& invocation) {
  refuse_blank(args.from, "--from");
  refuse_blank(args.from_project_id, "--from-project-id");
  refuse_blank(args.into, "--into");
  refuse_blank(args.into_project_id, "--into-project-id");
  // Each pair offers a name or an id, so neither option can be marked required; having none of the
  // two is caught here.
  if (!args.from && !args.from_project_id)
    throw std::runtime_error(invocation.localizer.text("cli-merge-project-source-needed"));
  if (!args.into && !args.into_project_id)
    throw std::runtime_error(invocation.localizer.text("cli-merge-project-target-needed"));
  ServerClient server = client_for_checkout(invocation);
  // Only the workspace may follow from the directory.
  const std::string any = args.from.value_or("-");
  // With `from_project_id` alone, `any` is `-`, which only fills the project argument. The project
  // in the result is dropped, and the request carries the source just as it was given.
  const std::string workspace = command_scope(invocation, server, args.workspace, any).workspace;
  // No `dry_run` is set here, unlike in the request for a move: leaving `confirm` false is what
  // asks for a preview, and the report says whether it was one.
  admin::MergeProjectRequest request{.workspace = workspace,
                                     .from = args.from,
                                     .from_project_id = args.from_project_id,
                                     .into = args.into,
                                     .into_project_id = args.into_project_id,
                                     .confirm = args.confirm && !args.dry_run,
                                     .force = args.force};
  const auto merge = [&] {
    const auto report = in_message(invocation, "cli-merge-project-context", [&] {
      return server.post_json<admin::MergeProjectReport>("/admin/merge-project", request);
    });
    warn(report.manifest_warning, invocation);
    if (args.json) {
      invocation.print_json(record::to_json(report));
      // Leaves only the lambda, not `merge_project`, so the question whether to go on still
      // follows.
      return;
    }
    invocation.say(report.dry_run ? "cli-merge-project-would" : "cli-merge-project-done",
                   {{"from", report.from},
                    {"into", report.into},
                    {"versions", report.page_versions},
                    {"sessions", report.sessions},
                    {"observations", report.observations},
                    {"handoffs", report.handoffs},
                    {"workstreams", report.workstreams},
                    {"conflicts", report.page_conflicts}});
    tell_of_readers(report, invocation);
  };
  merge();
  if (request.confirm) return 0;
  // Source and target are repeated in the form they were given in, name or id; only the workspace
  // is the settled one.
  const std::string again = "orvane merge-project" + option_text("--workspace", std::string_view(workspace)) +
                            option_text("--from", args.from) + option_text("--from-project-id", args.from_project_id) +
                            option_text("--into", args.into) + option_text("--into-project-id", args.into_project_id) +
                            (args.force ? " --force" : "") + " --confirm";
  if (!may_go_on({args.confirm, args.dry_run, args.json}, again, "", invocation)) return 0;
  request.confirm = true;
  merge();
  return 0;
}

// --- repair-split ----------------------------------------------------------------------------------------------------

struct RepairSplitArgs {
  std::optional<std::string> workspace;
  std::string project_id;
  std::string from_project_id;
  std::optional<std::string> archive_name;
  bool json = false;
};

// Has no preview and does not ask whether to go on: one request makes the change. That is why both
// ids are checked before the server is addressed.
int repair_split(const RepairSplitArgs& args, Invocation& invocation) {
  // Pairs each flag with its value so that the message can name the wrong one: `--project-id shop`
  // gives `--project-id shop is not a project id`. The pointers spare a copy of the ids.
  for (const auto& [flag, id] : {std::pair("--project-id", &args.project_id), std::pair("--from-project-id", &args.from_project_id)})
    if (!Uuid::parse(*id)) throw std::runtime_error(fmt::format("{} {} is not a project id", flag, *id));
  ServerClient server = client_for_checkout(invocation);
  const std::string workspace = command_scope(invocation, server, args.workspace, args.project_id).workspace;
  const auto answer = in_message(invocation, "cli-repair-split-context", [&] {
    return server.post_json<admin::AdoptIdentityAnswer>(
        "/admin/adopt-project-identity",
        admin::AdoptIdentityRequest{workspace, args.project_id, args.from_project_id, args.archive_name});
  });
  warn(answer.manifest_warning, invocation);
  if (args.json) {
    invocation.print_json(record::to_json(answer));
    return 0;
  }
  invocation.say("cli-repair-split-done", {{"workspace", workspace},
                                           {"project", answer.project},
                                           {"identity", answer.identity},
                                           {"archived", answer.archived}});
  return 0;
}

}  // namespace

Command list_projects_command() {
  using A = ListProjectsArgs;
  return Command::of<A>("list-projects", list_projects, {option<&A::workspace>("workspace"), flag<&A::json>("json")});
}

// `excludes` names the other option by the string it is declared with, `project_id`; the two have
// to change together.
Command rename_project_command() {
  using A = RenameProjectArgs;
  return Command::of<A>("rename-project", rename_project,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::from>("from").excludes({"project_id"}),
                            option<&A::project_id>("project_id"),
                            option<&A::to>("to").required(),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::json>("json"),
                        });
}

// `on_conflict` may be left out, which keeps the `block` of `MoveProjectArgs`. The source
// workspace and the project are optional as well, as `named_project` settles them; only
// `to_workspace` has to be given.
Command move_project_command() {
  using A = MoveProjectArgs;
  return Command::of<A>("move-project", move_project,
                        {
                            option<&A::from_workspace>("from_workspace"),
                            option<&A::project>("project").excludes({"project_id"}),
                            option<&A::project_id>("project_id"),
                            option<&A::to_workspace>("to_workspace").required(),
                            flag<&A::confirm>("confirm"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::force>("force"),
                            option<&A::on_conflict>("on_conflict"),
                            flag<&A::allow_lossy_merge>("allow_lossy_merge"),
                            flag<&A::json>("json"),
                        });
}

// The two `excludes` bar a name together with an id, and `merge_project` refuses when a pair is
// empty, so the two checks together ask for exactly one of each.
Command merge_project_command() {
  using A = MergeProjectArgs;
  return Command::of<A>("merge-project", merge_project,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::from>("from").excludes({"from_project_id"}),
                            option<&A::from_project_id>("from_project_id"),
                            option<&A::into>("into").excludes({"into_project_id"}),
                            option<&A::into_project_id>("into_project_id"),
                            flag<&A::confirm>("confirm"),
                            flag<&A::dry_run>("dry_run"),
                            flag<&A::force>("force"),
                            flag<&A::json>("json"),
                        });
}

// `required()` sees to it that both ids are given, and `repair_split` that they parse.
Command repair_split_command() {
  using A = RepairSplitArgs;
  return Command::of<A>("repair-split", repair_split,
                        {
                            option<&A::workspace>("workspace"),
                            option<&A::project_id>("project_id").required(),
                            option<&A::from_project_id>("from_project_id").required(),
                            option<&A::archive_name>("archive_name"),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli
