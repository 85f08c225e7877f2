/*
 * Gives and takes grants on a project or a whole workspace, lists grants by person or by project,
 * and sets whether a project is open or restricted. Requests are cleaned and checked first; names
 * are then resolved to ids inside the same store call that uses them. Answers repeat the trimmed
 * names of the request, not the stored ones. When an access mode has changed, the wiki's manifests
 * are refreshed after the database write is done.
 */
#include "admin/grants.h"

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/project_names.h"
#include "store/people/visitors.h"
#include "store/projects/settings.h"
#include "store/projects/workspaces.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

// Missing and blank text both come out empty, so callers need a single check. The result is a copy
// because a plain string argument becomes a temporary optional that ends with the call.
std::string trimmed(const std::optional<std::string>& text) {
  return std::string(text::trim(text ? *text : std::string_view()));
}

// Names as they were meant.
struct Wanted {
  std::string username;
  std::string workspace;
  // Empty stands for the whole workspace; wanted() leaves it so only when all_projects was asked
  // for.
  std::optional<std::string> project;
};

// Exactly one of project and all_projects has to be given. A blank project counts as none, so
// project " " without all_projects is refused with 400 instead of being widened to the whole
// workspace. The username is a parameter of the HTTP request, not a field of GrantRequest.
Wanted wanted(const GrantRequest& request, const Context& context) {
  std::string project = trimmed(request.project);
  if (!project.empty() && request.all_projects)
    throw Refusal(400,
                  "pass project for one project or all_projects for the whole workspace, not both");
  if (project.empty() && !request.all_projects)
    throw Refusal(
        400,
        "project is required; pass all_projects: true to cover every project of the workspace");
  return {std::string(text::trim(context.request.parameter("username"))),
          trimmed(request.workspace),
          project.empty() ? std::nullopt : std::optional(std::move(project))};
}

ResolvedScope project_called(db::Connection& db, std::string_view workspace,
                             std::string_view project) {
  // The lookup uses is_unrestricted instead of the caller's own rights, so that grants can be
  // managed on a project that is closed to the caller.
  return scope::by_names(db, workspace, project, {.is_unrestricted = true}, Access::read);
}

// Also people whom only a proxy knows: they keep what they made until it is taken.
Uuid find_person(db::Connection& db, std::string_view name) {
  // An account wins over a visitor of the same name.
  if (const auto user = users::find(db, name)) return *user;
  const auto visitor = visitors::find(db, name);
  // When neither is found, find_user decides, so an unknown name ends here as it does for a
  // workspace grant in give_grant.
  return visitor ? *visitor : find_user(db, name);
}

// With a project the target carries both ids; without one it carries the workspace id alone, which
// is how a grant on the whole workspace is told apart. It takes the open connection so that the
// lookup belongs to the same store call as the change.
grants::Target target_of(db::Connection& db, const Wanted& names, const Uuid& user) {
  if (names.project) {
    const Scope scope = project_called(db, names.workspace, *names.project).ids;
    return {user, scope.workspace, scope.project};
  }
  if (const auto workspace = workspaces::find(db, names.workspace)) return {user, *workspace};
  throw ScopeError(ScopeError::Kind::workspace_not_found, names.workspace);
}

// The level is optional in GrantRequest because take_grant needs none, so its presence is checked
// here. Blanks around it don't matter: " write " is looked up as "write", while the refusal quotes
// the text as it was sent.
Access read_level(const std::optional<std::string>& given) {
  if (!given) throw Refusal(400, "level is required: read or write");
  if (const auto level = record::find<Access>(text::trim(*given))) return *level;
  throw Refusal(400, fmt::format("unknown level {}: read or write", text::quoted(*given)));
}

// What everybody's agents read, or one person's alone, can't be opened or closed.
void refuse_reserved(std::string_view project) {
  if (project_names::is_profile(project))
    throw Refusal(400,
                  fmt::format("{} is a cross-project profile; its access mode is fixed", project));
  if (project == project_names::global)
    throw Refusal(
        400, fmt::format("{} is the shared preferences scope, read by every user; it cannot be "
                         "restricted",
                         project));
}

}  // namespace

const record::Table& GrantRequest::table() {
  using R = GrantRequest;
  // Of these fields only workspace must be present. How project and all_projects exclude each
  // other is checked by wanted(), and the need for a level by read_level().
  static const auto table = record::Table::of<R>(
      "UserGrantRequest", {
                              record::required<&R::workspace>("workspace"),
                              record::optional<&R::project>("project").left_out(),
                              record::defaulted<&R::all_projects>("all_projects").left_out(),
                              record::optional<&R::level>("level").left_out(),
                          });
  return table;
}

const record::Table& GrantAnswer::table() {
  using A = GrantAnswer;
  static const auto table =
      record::Table::of<A>("GrantResponse", {
                                                record::required<&A::username>("username"),
                                                record::required<&A::workspace>("workspace"),
                                                record::optional<&A::project>("project"),
                                                record::required<&A::all_projects>("all_projects"),
                                                record::required<&A::level>("level"),
                                                record::required<&A::changed>("changed"),
                                                record::optional<&A::previous>("previous"),
                                            });
  return table;
}

const record::Table& RevokeAnswer::table() {
  using A = RevokeAnswer;
  static const auto table = record::Table::of<A>(
      "GrantRevokeResponse", {
                                 record::required<&A::username>("username"),
                                 record::required<&A::workspace>("workspace"),
                                 record::optional<&A::project>("project"),
                                 record::required<&A::all_projects>("all_projects"),
                                 record::required<&A::revoked>("revoked"),
                             });
  return table;
}

GrantAnswer give_grant(const GrantRequest& request, const Context& context) {
  // The level and the names are checked before the store call, so a malformed request is refused
  // without a database write.
  const Access level = read_level(request.level);
  const Wanted names = wanted(request, context);
  const auto previous = context.store.write("grant_access", [&](db::Connection& db) {
    // A workspace has grants for accounts alone.
    const Uuid person = names.project ? find_person(db, names.username) : find_user(db, names.username);
    return grants::give(db, target_of(db, names, person), level, context.caller.user_id, now_micros());
  });
  // An empty previous is unequal to every level, so a first grant counts as a change. Giving write
  // over read is a change too; giving write over write is not.
  return {names.username, names.workspace,   names.project, request.all_projects,
          level,          previous != level, previous};
}

RevokeAnswer take_grant(const GrantRequest& request, const Context& context) {
  const Wanted names = wanted(request, context);
  // Unlike give_grant, this looks among visitors even for a whole workspace, and it ignores
  // request.level. When there is nothing to take, the answer says so in revoked.
  const auto taken = context.store.write("revoke_access", [&](db::Connection& db) {
    return grants::take(db, target_of(db, names, find_person(db, names.username)), context.caller.user_id, now_micros());
  });
  return {names.username, names.workspace, names.project, request.all_projects, taken.has_value()};
}

grants::Grants grants_of_user(const Context& context) {
  return context.store.read([&](db::Connection& db) {
    // The name is trimmed as in wanted(), so the same spelling leads to the same person when
    // listing, giving and taking.
    return grants::of_user(db, find_person(db, text::trim(context.request.parameter("username"))));
  });
}

const record::Table& ProjectGrantsQuery::table() {
  using Q = ProjectGrantsQuery;
  static const auto table =
      record::Table::of<Q>("ProjectGrantsQuery", {
                                                     record::optional<&Q::workspace>("workspace"),
                                                     record::optional<&Q::project>("project"),
                                                 });
  return table;
}

grants::Grants grants_on_project(const ProjectGrantsQuery& query, const Context& context) {
  // One name without the other can't be resolved. After this check a project implies a workspace,
  // which is why the code below tests project alone before it reads both.
  if (query.workspace.has_value() != query.project.has_value())
    throw Refusal(400, "pass both workspace and project, or neither for every grant");
  return context.store.read([&](db::Connection& db) {
    return query.project
               ? grants::on_project(db, project_called(db, *query.workspace, *query.project).ids)
               : grants::all(db);
  });
}

const record::Table& ProjectAccessRequest::table() {
  using R = ProjectAccessRequest;
  // A missing mode passes this table; set_project_access then refuses it with a 400 that names the
  // two modes.
  static const auto table =
      record::Table::of<R>("ProjectAccessRequest", {
                                                       record::required<&R::workspace>("workspace"),
                                                       record::required<&R::project>("project"),
                                                       record::optional<&R::mode>("mode"),
                                                   });
  return table;
}

const record::Table& ProjectAccessAnswer::table() {
  using A = ProjectAccessAnswer;
  static const auto table = record::Table::of<A>(
      "AccessResponse", {
                            record::required<&A::workspace>("workspace"),
                            record::required<&A::project>("project"),
                            record::required<&A::mode>("mode"),
                            record::required<&A::previous>("previous"),
                            record::required<&A::changed>("changed"),
                            record::required<&A::without_access>("without_access"),
                        });
  return table;
}

ProjectAccessAnswer set_project_access(const ProjectAccessRequest& request,
                                       const Context& context) {
  // A missing mode becomes an empty text, so missing and misspelled modes go through the same
  // lookup and the same refusal.
  const auto mode = record::find<AccessMode>(trimmed(request.mode));
  if (!mode) throw Refusal(400, "mode is required: open or restricted");
  ProjectAccessAnswer answer{trimmed(request.workspace), trimmed(request.project), *mode};
  // This first check, on the name as given, refuses a reserved project before any database write
  // begins. The second one, inside the write, works on the resolved name.
  refuse_reserved(answer.project);
  context.store.write("set_access_mode", [&](db::Connection& db) {
    const ResolvedScope scope = project_called(db, answer.workspace, answer.project);
    refuse_reserved(scope.project);  // it also answers to its id
    const Uuid& project = scope.ids.project;
    // The result is the mode that was there before, and it is dereferenced at once: project_called
    // has resolved this id within the same write.
    answer.previous =
        *project_settings::set_access_mode(db, project, *mode, context.caller.user_id);
    // Opening a project shuts nobody out, so the list stays empty then. It is read after the mode
    // is set, and also when the project was restricted already.
    if (*mode == AccessMode::restricted)
      answer.without_access = access::authors_without_access(db, project);
  });
  // Setting the mode that a project already has leaves the manifests untouched.
  answer.changed = answer.previous != *mode;
  try {
    // Whoever makes the database anew from the wiki's files has to know.
    if (answer.changed) context.wiki.refresh_scope_manifests();
  } catch (const std::exception& error) {
    // The new mode is in the database by now, so a failure to write the files is only logged, and
    // the caller still gets the answer about the change.
    log_admin.warn("the next start writes to _meta.md who may see the project",
                   {{"error", describe(error)}});
  }
  return answer;
}

}  // namespace orvane::admin
