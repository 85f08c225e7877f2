/*
 * Gives, takes and lists access to projects and workspaces, treating the maker of a project as
 * someone with a write grant. Both give and take first ask held what the user has, and that answer
 * is their result and decides whether anything is written. When something changes, they clear the
 * maker, change the grant and add an audit entry. These are separate statements, so the caller's
 * transaction has to hold them together. The lists merge makers and grants in SQL.
 */
#include "store/people/grants.h"

#include <fmt/format.h>

#include "base/json.h"
#include "store/people/audit_log.h"
#include "store/people/visitors.h"

namespace orvane::grants {
namespace {

// Whoever made a project may write it without a grant. It counts as one here: nobody could see it
// else, or take it away. Projects with rules of their own are left out.
constexpr std::string_view is_ordinary = "name <> '_global' AND name NOT GLOB '_profile*'";

// Looks at the target alone: for a project, a grant on its whole workspace is not considered. So
// take on a project can find nothing although the user still gets in through the workspace.
std::optional<Access> held(db::Connection& db, const Target& target) {
  static const std::string is_maker =
      fmt::format("SELECT EXISTS (SELECT 1 FROM projects WHERE id = ?1 AND {} = ?2 AND {})",
                  access::maker("projects"), is_ordinary);
  // The maker's write is the highest level, so a grant beside it need not be read. Without a
  // project the id compares with NULL, which matches no row, and the grants decide.
  if (db.value<bool>(is_maker, target.project, target.user)) return Access::write;
  const auto level =
      target.project
          ? db.one<std::string>(
                "SELECT level FROM project_grants"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND user_id = ?3",
                target.workspace, target.project, target.user)
          : db.one<std::string>(
                "SELECT level FROM workspace_grants WHERE workspace_id = ?1 AND user_id = ?2",
                target.workspace, target.user);
  return level ? record::find<Access>(*level) : std::nullopt;
}

// From now on the grants alone say what the user may.
void forget_maker(db::Connection& db, const Target& target) {
  // Were the maker left in place, held would go on answering write after a change to read or a
  // removal. The condition on the maker makes this a step without effect for anybody else, so
  // callers need not check first.
  static const std::string sql =
      fmt::format("UPDATE projects SET created_by = NULL, created_by_person = NULL"
                  " WHERE id = ?1 AND {} = ?2 AND {}",
                  access::maker("projects"), is_ordinary);
  db.run(sql, target.project, target.user);
}

void note(db::Connection& db, std::string_view op, const Target& target, const json::Object& detail,
          const std::optional<Uuid>& by, Micros now) {
  // Entry merely views its detail, so the JSON text is made within this call and lasts until
  // record has returned.
  audit::record(db,
                {.op = op,
                 .workspace = target.workspace,
                 .project = target.project,
                 .author = by,
                 .detail = json::write(detail)},
                now);
}

// The conditions have one parameter each.
Grants list(db::Connection& db, std::string_view project_condition,
            std::string_view workspace_condition, const std::optional<Uuid>& project_value,
            const std::optional<Uuid>& workspace_value) {
  // The conditions become part of the SQL text and must be constants of the code. Values from
  // outside go in as ?1.
  Grants grants;
  // Makers join the grants as rows of level write, for restricted projects alone. One person can
  // then have two rows for a project, and the grouping by user id folds them into one: read and
  // write give write. The left join keeps people without an account, who are shown by the name
  // that visitors::name_of finds.
  const std::string of_projects = fmt::format(
      // "write" comes after "read" in the alphabet.
      "SELECT COALESCE(u.username, {0}) AS person, w.name, p.name, MAX(g.level) FROM ("
      "SELECT workspace_id, project_id, user_id, level FROM project_grants UNION ALL"
      " SELECT workspace_id, id, {1}, 'write' FROM projects"
      " WHERE access_mode = 'restricted' AND {1} IS NOT NULL AND {2}) g"
      " LEFT JOIN users u ON u.id = g.user_id JOIN projects p ON p.id = g.project_id"
      " JOIN workspaces w ON w.id = g.workspace_id WHERE {3} GROUP BY w.id, p.id, g.user_id"
      " ORDER BY w.name, p.name, person",
      visitors::name_of("g.user_id"), access::maker("projects"), is_ordinary, project_condition);
  for (const db::Row& row : db.query(of_projects, project_value))
    grants.projects.push_back({row.get<std::string>(0), row.get<std::string>(1),
                               row.get<std::string>(2),
                               record::parse<Access>(row.get<std::string_view>(3))});
  // The plain join with users leaves out grants whose user has no account.
  const std::string of_workspaces = fmt::format(
      "SELECT u.username, w.name, g.level FROM workspace_grants g"
      " JOIN users u ON u.id = g.user_id JOIN workspaces w ON w.id = g.workspace_id"
      " WHERE {} ORDER BY w.name, u.username",
      workspace_condition);
  for (const db::Row& row : db.query(of_workspaces, workspace_value))
    grants.workspaces.push_back({row.get<std::string>(0), row.get<std::string>(1),
                                 record::parse<Access>(row.get<std::string_view>(2))});
  return grants;
}

}  // namespace

std::optional<Access> give(db::Connection& db, const Target& target, Access level,
                           const std::optional<Uuid>& by, Micros now) {
  const auto previous = held(db, target);
  // Nor is there an audit entry then. A maker who is given write therefore stays the maker,
  // without a row in project_grants.
  if (previous == level) return previous;
  if (target.project) {
    // This has to come after held, or a maker given read would be reported and noted as having had
    // nothing before instead of write.
    forget_maker(db, target);
    db.run(
        "INSERT OR REPLACE INTO project_grants"
        " (workspace_id, project_id, user_id, level, granted_by, granted_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
        target.workspace, target.project, target.user, record::name(level), by, now);
  } else {
    db.run(
        "INSERT OR REPLACE INTO workspace_grants (workspace_id, user_id, level, granted_by,"
        " granted_at) VALUES (?1, ?2, ?3, ?4, ?5)",
        target.workspace, target.user, record::name(level), by, now);
  }
  note(db, target.project ? "grant_access" : "grant_workspace_access", target,
       {{"user_id", target.user.text()},
        {"level", record::name(level)},
        {"previous", previous ? json::Value(record::name(*previous)) : json::Value()}},
       by, now);
  return previous;
}

std::optional<Access> take(db::Connection& db, const Target& target, const std::optional<Uuid>& by,
                           Micros now) {
  const auto level = held(db, target);
  if (!level) return std::nullopt;
  if (target.project) {
    forget_maker(db, target);
    // The user may be maker and have a row as well, and held does not tell which, so both are
    // removed. Deleting no row is fine.
    db.run(
        "DELETE FROM project_grants WHERE workspace_id = ?1 AND project_id = ?2 AND user_id = ?3",
        target.workspace, target.project, target.user);
  } else {
    db.run("DELETE FROM workspace_grants WHERE workspace_id = ?1 AND user_id = ?2",
           target.workspace, target.user);
  }
  note(db, target.project ? "revoke_access" : "revoke_workspace_access", target,
       {{"user_id", target.user.text()}, {"level", record::name(*level)}}, by, now);
  return level;
}

const record::Table& ProjectGrant::table() {
  using G = ProjectGrant;
  static const auto table = record::Table::of<G>("GrantRow", {
      record::required<&G::username>("username"),
      record::required<&G::workspace>("workspace"),
      record::required<&G::project>("project"),
      record::required<&G::level>("level"),
  });
  return table;
}

const record::Table& WorkspaceGrant::table() {
  using G = WorkspaceGrant;
  static const auto table = record::Table::of<G>("WorkspaceGrantRow", {
      record::required<&G::username>("username"),
      record::required<&G::workspace>("workspace"),
      record::required<&G::level>("level"),
  });
  return table;
}

const record::Table& Grants::table() {
  static const auto table = record::Table::of<Grants>("GrantList", {
      record::required<&Grants::projects>("grants"),
      record::defaulted<&Grants::workspaces>("workspace_grants"),
  });
  return table;
}

Grants all(db::Connection& db) {
  // The empty values are bound as NULL, which makes both conditions true for every row.
  return list(db, "?1 IS NULL", "?1 IS NULL", {}, {});
}

Grants of_user(db::Connection& db, const Uuid& user) {
  // In both queries g has a user_id, and for makers that column holds the maker, so made projects
  // are found too.
  return list(db, "g.user_id = ?1", "g.user_id = ?1", user, user);
}

Grants on_project(db::Connection& db, const Scope& project) {
  // Not a private profile: the condition is that of store/access.cpp.
  return list(db, "g.project_id = ?1",
              "g.workspace_id = (SELECT workspace_id FROM projects"
              " WHERE id = ?1 AND name NOT GLOB '_profile.*')",
              project.project, project.project);
}

}  // namespace orvane::grants
